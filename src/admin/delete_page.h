// POST /admin/delete-page
#pragma once

#include "admin/operation.h"

namespace orvane::admin {

struct DeletePageRequest {
  std::string workspace;
  std::string project;
  std::string path;

  static const record::Table& table();
};

struct DeletePageAnswer {
  std::string path;
  bool deleted = false;                       // there was such a page
  std::optional<std::string> pre_checkpoint;  // from which it can be restored
  std::optional<std::string> checkpoint;

  static const record::Table& table();
};

DeletePageAnswer delete_page(const DeletePageRequest& request, const Context& context);

}  // namespace orvane::admin
