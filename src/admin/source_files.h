// GET /admin/source-files
#pragma once

#include <string>
#include <vector>

#include "admin/operation.h"
#include "core/project_names.h"
#include "store/pages/source_files.h"

namespace orvane::admin {

struct SourceFilesQuery {
  std::string workspace{project_names::default_workspace};
  std::string project{project_names::scratch};

  static const record::Table& table();
};

// The project's pages that say which files of the repository they describe.
std::vector<DescribingPage> source_files(const SourceFilesQuery& query, const Context& context);

}  // namespace orvane::admin
