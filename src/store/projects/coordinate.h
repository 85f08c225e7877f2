// Where a name and a checkout's repository lead among the projects of a workspace, for people who
// wonder. Whoever wants the project itself asks lookup.h.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "base/record.h"
#include "base/sqlite.h"
#include "core/repository_identity.h"

namespace orvane::projects {

enum class CoordinateStatus {
  exact,             // a project has the name
  canonical_compat,  // one answers to it, as its repository is called so...
  legacy_compat,     // ...or was, in earlier times
  missing,
  ambiguous,
};
const record::Names& names_of(CoordinateStatus);

// What stands between the name and the project of the repository.
enum class Collision {
  cross_forge,                // a repository elsewhere has the same path
  multiple_projects,          // several answer to the name
  canonical_target_occupied,  // another project has the name that this one should get
  cross_identity_occupied,    // the project of that name belongs to another repository
  unclaimed_identityless,     // ...or to none
};
const record::Names& names_of(Collision);

struct CoordinateQuestion {
  std::string workspace;
  std::string project;
  std::optional<RepositoryIdentity> identity{};
  IdentityStyle style = IdentityStyle::host_path;  // to be repeated in the answer
};

struct Coordinate {
  std::string workspace{};
  std::string requested_name{};
  CoordinateStatus status = CoordinateStatus::missing;
  // Of the project that was found.
  std::optional<Uuid> project_id{};
  std::optional<std::string> current_name{};
  // The names that follow from the repository.
  std::optional<std::string> canonical_candidate{};
  std::optional<std::string> legacy_candidate{};
  std::optional<IdentitySource> identity_source{};
  std::optional<IdentityStyle> identity_style{};
  bool rename_eligible = false;  // the next write gives the project the requested name
  std::optional<Collision> collision_reason{};
  std::uint64_t candidate_count = 0;

  static const record::Table& table();
};

Coordinate coordinate_of(db::Connection& db, const CoordinateQuestion& question);

}  // namespace orvane::projects
