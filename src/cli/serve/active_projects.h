#pragma once

#include <memory>
#include <string_view>

#include "core/active_projects.h"
#include "core/settings.h"
#include "store/store.h"

namespace orvane::cli {

// Where the agents work that were at work before the server started. The project, which is made if
// need be, is for those of whom nothing is known.
std::unique_ptr<ActiveProjects> find_active_projects(Store& store, const AutoScopeSettings& settings,
                                                     std::string_view workspace,
                                                     std::string_view project);

}  // namespace orvane::cli
