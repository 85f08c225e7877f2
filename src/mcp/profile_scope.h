// Which profile belongs to a call: what agents know of the people they work for, across projects.
#pragma once

#include <optional>
#include <string>

#include "core/settings/profile.h"
#include "store/scope.h"

namespace orvane::mcp {

// As the configuration and the accounts say. Nothing while profiles are off. Refused for a viewer
// without an account where each person has a profile of their own.
std::optional<scope::FullName> profile_scope(db::Connection& db, const ProfileSettings& settings,
                                             const Viewer& viewer, const std::string& workspace);

}  // namespace orvane::mcp
