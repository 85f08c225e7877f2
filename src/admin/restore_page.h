// POST /admin/restore-page
#pragma once

#include "admin/operation.h"

namespace orvane::admin {

// Names either a commit of the wiki's history or a version in the database.
struct RestorePageRequest {
  std::string workspace;
  std::string project;
  std::string path;
  std::optional<std::string> rev;
  std::optional<std::string> page_id;

  static const record::Table& table();
};

struct RestorePageAnswer {
  std::string page_id;  // of the new version
  std::string path;
  std::string restored_from;
  std::optional<std::string> pre_checkpoint;
  std::optional<std::string> checkpoint;

  static const record::Table& table();
};

RestorePageAnswer restore_page(const RestorePageRequest& request, const Context& context);

}  // namespace orvane::admin
