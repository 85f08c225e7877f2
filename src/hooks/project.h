// To which project an agent's work belongs: the one answer for its events, for what it is told, and for
// whoever asks from a checkout (GET /hook/project).
#pragma once

#include <optional>
#include <string>

#include "base/sqlite.h"
#include "core/repository_identity.h"
#include "core/scope.h"
#include "store/access.h"
#include "store/projects/projects.h"

namespace orvane::hooks {

// What a request says of it. Directories may be those of another machine: they are texts here.
struct Place {
  // Chosen by somebody. Then only the workspace counts beside it, where there is one.
  std::optional<Uuid> id{};
  // Of `orvane run`: see kept_project.
  std::optional<Uuid> run{};
  // Somebody waits who can say which of several projects of one name is meant. Hooks can't ask.
  bool can_ask = false;
  std::string directory{};
  std::string workspace{};
  std::string project{};
  std::string folder{};  // that gives a project its name, in place of the directory
  // The main working tree of the repository, if no name stands for that. What lies around it is something else, and its
  // other working trees are the same.
  std::string repository{};
  std::optional<RepositoryIdentity> identity{};
  // The checkout's marker file names the project.
  bool is_marked = false;
  // That project is the one of the repository, whatever it was called before.
  bool has_aliases = false;
  // It gets the repository's name, "acme-api", in place of its folder's.
  bool takes_repository_name = false;
};

// What the server knows beside it.
struct Ground {
  AccessMode new_projects = AccessMode::open;
  // Of the user: no checkout, even if somebody once worked there.
  std::optional<std::string> home{};
};

// The one that its user has chosen for the place's run: what its agent does belongs there, wherever that works. After the
// run's end it is only for sessions that have `begun` there. Agents leave servers running that go on naming a run for days.
std::optional<Scope> kept_project(db::Connection& db, const Place& place, const std::optional<Scope>& begun = {});

// Throws a ScopeError when the project is there and the viewer may not read it, or a chosen one isn't there. For those
// who can be asked, also projects::AmbiguousName.
std::optional<projects::Project> find_project(db::Connection& db, const Place& place,
                                              const Viewer& viewer, const Ground& ground);
// The viewer may not be allowed to write it.
Scope find_or_make_project(db::Connection& db, const Place& place, const Viewer& viewer,
                           const Ground& ground);

}  // namespace orvane::hooks
