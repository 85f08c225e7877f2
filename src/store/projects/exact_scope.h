// For whoever ends, empties, moves or renames a project: the one that is called exactly so today. The names by which
// it is found elsewhere don't count here. A purge that somebody repeats would take the next project that answers to
// the name, when the one that was meant is gone.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "store/projects/scope.h"

namespace orvane::scope {

struct ExactName {
  std::string_view workspace;
  // One of them.
  std::optional<std::string> project{};
  std::optional<std::string> project_id{};
};
projects::Project exactly(db::Connection& db, const ExactName& name);

}  // namespace orvane::scope
