// To which project somebody's work belongs: the one answer for the events of agents, for what these are told, for whoever
// asks from a checkout, and for the audit. One read decides, one write does it.
//
// Signs can be missed: folders and repositories get other names, addresses and neighbours. Three rules keep the words of a
// closed project closed all the same:
//
//   What a sign leads to stays so     No newer project takes over a name, a folder or a repository that leads somewhere.
//   Everybody speaks for themselves   What only others have reported of a folder or repository moves nobody's work.
//   Closed begets closed              If any sign leads to a closed project in which they may write, their work goes there,
//                                     or into a new one for the same people.
#pragma once

#include <optional>
#include <string>

#include "base/record.h"
#include "core/repository_identity.h"
#include "store/projects/projects.h"
#include "store/sessions/former_work.h"

namespace orvane::work {

using former_work::Worker;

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
  std::string repository_id{};  // of that folder, whatever it is called
  std::string origin{};         // the folder from which it was cloned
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

// The sign that decided, the strongest first.
enum class Reason {
  chosen,        // by its id
  run,           // of `orvane run`, whose user has chosen the project
  repository,    // the project has this repository, or had it
  name,          // that somebody says
  earlier_work,  // of the same person in the same place
  folder,        // the project's folder is this one, lies around it, or is called the same
  closed_work,   // a new one, as closed as the project that a sign leads to
  nothing,       // a new one
};
const record::Names& names_of(Reason);

struct Decision {
  enum class What { is_there, to_adopt, to_make, is_reserved };
  What what;
  Reason why;
  std::optional<projects::Project> project{};  // that is there, or beside which a closed one is to be made
  // Of one that is to be made.
  std::string workspace{};
  std::string name{};
  std::optional<std::string> directory{};
  bool has_repository = false;
};

// Nothing is made or changed. The worker may not be allowed to read the project. Throws a ScopeError when a chosen one isn't
// there, and for those who can be asked projects::AmbiguousName.
Decision decide(db::Connection& db, const Place& place, const Worker& worker, const Ground& ground);

// The project that is there. Throws a ScopeError where the worker may not read it, and a StoreError where nothing is captured.
projects::Project readable(db::Connection& db, const Decision& decision, const Place& place, const Worker& worker);
// For whoever only wants the project: nothing while there is none.
std::optional<projects::Project> find(db::Connection& db, const Place& place, const Worker& worker, const Ground& ground);

// Decides anew and does it. The worker may not be allowed to write the project.
Scope carry_out(db::Connection& db, const Place& place, const Worker& worker, const Ground& ground);

// The one that its user has chosen for the place's run: what its agent does belongs there, wherever that works. After the
// run's end it is only for sessions that have `begun` there. Agents leave servers running that go on naming a run for days.
std::optional<Scope> kept_project(db::Connection& db, const Place& place, const std::optional<Scope>& begun = {});

}  // namespace orvane::work
