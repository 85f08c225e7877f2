// GET /admin/projects
#pragma once

#include <vector>

#include "admin/operation.h"
#include "store/projects/listing.h"

namespace orvane::admin {

struct ProjectList {
  std::vector<projects::Summary> projects;
  static const record::Table& table();
};

// All of them, the one in use last first.
ProjectList list_projects(const Context& context);

}  // namespace orvane::admin
