// GET /admin/project-coordinate
#pragma once

#include <optional>
#include <string>

#include "admin/operation.h"
#include "store/projects/coordinate.h"

namespace orvane::admin {

// Takes a workspace, a project and up to three optional identity texts from the query string; the
// answer is the store's own Coordinate, without a record in between.
struct CoordinateQuery {
  std::string workspace;
  std::string project;
  std::optional<std::string> identity;
  std::optional<std::string> identity_source;
  std::optional<std::string> identity_style;

  static const record::Table& table();
};

projects::Coordinate project_coordinate(const CoordinateQuery& query, const Context& context);

}  // namespace orvane::admin
