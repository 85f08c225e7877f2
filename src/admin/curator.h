// POST /admin/curator
#pragma once

#include <optional>
#include <string>

#include "admin/operation.h"
#include "admin/staged_report.h"
#include "core/project_names.h"
#include "knowledge/upkeep/curator.h"

namespace orvane::admin {

struct CuratorRequest {
  std::string workspace{project_names::default_workspace};
  std::string project{project_names::scratch};
  bool dry_run = false;
  bool stage = false;
  std::optional<std::string> mode;  // the same choice as a word

  static const record::Table& table();
};

// Returns a CuratorReport, or one that is staged.
json::Value curator(const CuratorRequest& request, const Context& context);

}  // namespace orvane::admin
