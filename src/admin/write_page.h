// POST /admin/write-page
#pragma once

#include "admin/operation.h"
#include "wiki/page_draft.h"

namespace orvane::admin {

struct WritePageRequest : PageDraft {
  std::string workspace;
  std::string project;
  std::optional<std::string> directory;  // see scope::Names
  std::string tier = "semantic";

  static const record::Table& table();
};

struct WritePageAnswer {
  std::string page_id;
  std::string path;
  std::optional<std::string> checkpoint;
  std::optional<std::string> manifest_warning;  // see Wiki::refresh_renamed_scope

  static const record::Table& table();
};

// Whatever the path holds is replaced. A workspace and a project that are missing are made.
WritePageAnswer write_page(const WritePageRequest& request, const Context& context);

}  // namespace orvane::admin
