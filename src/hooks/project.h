// To which project an agent's event belongs.
#pragma once

#include <optional>
#include <string>

#include "base/sqlite.h"
#include "core/repository_identity.h"
#include "core/scope.h"
#include "store/access.h"
#include "store/projects.h"

namespace orvane::hooks {

// What an event says of it. Directories may be those of another machine: they are texts here.
struct Place {
  std::string directory{};
  std::string workspace{};
  std::string project{};
  std::optional<RepositoryIdentity> identity{};
  // The checkout's marker file names the project.
  bool is_marked = false;
  // That project is the one of the repository, whatever it was called before.
  bool has_aliases = false;
  // It gets the repository's name, "acme-api", in place of its folder's.
  bool takes_repository_name = false;
};

// `home` is no checkout, even if somebody once worked there. Throws a ScopeError when the project is
// there and the viewer may not read it.
std::optional<projects::Project> find_project(db::Connection& db, const Place& place,
                                              const Viewer& viewer,
                                              const std::optional<std::string>& home);
Scope find_or_make_project(db::Connection& db, const Place& place, const Viewer& viewer,
                           AccessMode new_projects, const std::optional<std::string>& home);

}  // namespace orvane::hooks
