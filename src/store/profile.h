// What agents know of the people they work for, across projects: pages of a project of its own.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "core/profile_digest.h"
#include "core/settings/profile.h"
#include "store/scope.h"

namespace orvane {

// Which profile belongs to a call, as the configuration and the accounts say. Nothing while profiles are
// off. Refused for a viewer without an account where each person has a profile of their own.
std::optional<scope::FullName> profile_scope(db::Connection& db, const ProfileSettings& settings,
                                             const Viewer& viewer, const std::string& workspace);

std::vector<ProfileEntry> profile_entries(db::Connection& db, const Scope& profile);

// By the files that were named in the project lately.
StackTags stack_of(db::Connection& db, const Scope& project);

}  // namespace orvane
