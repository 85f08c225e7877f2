// POST /admin/export-okf?workspace=...&project=...
#pragma once

#include "admin/operation.h"
#include "base/http_response.h"

namespace orvane::admin {

// Both names have to be given, and export_okf trims blanks off them before it looks the project
// up.
struct ExportOkfQuery {
  std::string workspace;
  std::string project;

  static const record::Table& table();
};

http::Response export_okf(const ExportOkfQuery& query, const Context& context);

}  // namespace orvane::admin
