// What agents know of the people they work for, across projects: pages of a project of its own.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "core/profile_digest.h"
#include "core/profile_exclusions.h"
#include "core/settings.h"
#include "core/stack_tags.h"
#include "store/pages/pages.h"
#include "store/projects/scope.h"

namespace orvane {

// Who has a profile together, or `off`: as the configuration and the accounts say.
ProfileShare share_of_profile(db::Connection& db, const Config& config);

// Which profile belongs to a call. Nothing while profiles are off. Refused for a viewer without an
// account where each person has a profile of their own.
std::optional<scope::FullName> profile_scope(db::Connection& db, const Config& config,
                                             const Viewer& viewer, const std::string& workspace);

// All pages of a profile that have not expired, in the order of their paths.
struct ProfilePage {
  std::string path;
  pages::Page page;
};
std::vector<ProfilePage> profile_pages(db::Connection& db, const Scope& profile);

// What must not be recorded there, by the configuration and its people's list.
ProfileExclusions exclusions_of(const std::vector<ProfilePage>& pages,
                                const ProfileSettings& settings);

// What agents are told. What the server has found by itself goes as soon as somebody forbids it.
std::vector<ProfileEntry> profile_entries(db::Connection& db, const Scope& profile,
                                          const ProfileSettings& settings);

// By the files that were named in the project lately.
StackTags stack_of(db::Connection& db, const Scope& project);

}  // namespace orvane
