// A checkout that is split: its sessions came to a project named after the folder, and when it got a remote, a second
// project was made for the repository, which stayed empty.
#pragma once

#include <optional>
#include <string>

#include "store/projects/projects.h"

namespace orvane::projects {

struct Adoption {
  std::string project;   // what the two are called from now on
  std::string archived;
  RepositoryIdentity identity;
};
// The project with the sessions becomes that of the repository, and gets its name. The empty one stays, under another
// name if need be. Fails with invalid_state where that is not how things are.
Adoption adopt_identity(db::Connection& db, const Project& project, const Project& empty,
                        const std::optional<std::string>& archive_name, const std::optional<Uuid>& author);

}  // namespace orvane::projects
