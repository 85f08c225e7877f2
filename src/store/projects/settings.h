// What is set for one project alone.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "base/sqlite.h"
#include "store/access.h"
#include "store/projects/projects.h"

namespace orvane::project_settings {

// Returns the earlier mode; nothing when there is no such project.
std::optional<AccessMode> set_access_mode(db::Connection& db, const Uuid& project, AccessMode mode,
                                          const std::optional<Uuid>& author);

// What marker files in checkouts say. Where people are told apart, it counts for whoever works there: `owner` is that
// person's ActorContext::identity_key. Without it, it is said for all.
using Owner = std::optional<std::string>;

// What a project and the profile of its people have to do with each other.
struct ProfileParticipation {
  bool contributes = true;  // the profile learns from the project
  bool consumes = true;     // agents in the project are shown the profile

  bool operator==(const ProfileParticipation&) const = default;
};
ProfileParticipation profile_participation(db::Connection& db, const Uuid& project, const Owner& owner = {});
void set_profile_participation(db::Connection& db, const Uuid& project,
                               const ProfileParticipation& flags, const Owner& owner = {});
// A condition for projects `p`: whether the profile learns there from the person in the other column.
std::string contributes(std::string_view owner);
// Those from which no profile learns, by their names.
std::vector<projects::Project> kept_from_profiles(db::Connection& db);

// For searches that do not say; absent values leave it to the configuration.
struct RetrievalDefaults {
  std::optional<std::uint32_t> result_limit{};  // 1 to 100
  std::optional<float> min_relevance{};         // 0 to 1

  bool operator==(const RetrievalDefaults&) const = default;
};
RetrievalDefaults retrieval_defaults(db::Connection& db, const Uuid& project, const Owner& owner = {});
void set_retrieval_defaults(db::Connection& db, const Uuid& project,
                            const RetrievalDefaults& defaults, const Owner& owner = {});

}  // namespace orvane::project_settings
