// Where projects went. What they were called, the folder in which people worked, their repository and their place
// in the wiki still lead to them after they were renamed, moved to another workspace or joined another project:
// a marker file, an agent that is still open, an event that waited or a link may say so for years.
//
// Whoever finds no project asks here before one is made. What means a project of today comes first, and whoever
// ends or empties one never asks (scope::exactly).
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/sqlite.h"
#include "core/repository_identity.h"
#include "store/projects/projects.h"

namespace orvane::projects {

// In the transaction of the change: `former` is the project as it was, `heir` has its pages now.
void note_successor(db::Connection& db, const Project& former, const Uuid& heir);

std::optional<Project> successor(db::Connection& db, std::string_view workspace, std::string_view name);
std::optional<Project> successor(db::Connection& db, std::string_view workspace,
                                 const RepositoryIdentity& identity);
// Of the innermost folder that holds this one.
std::optional<Project> successor_at(db::Connection& db, std::string_view workspace, std::string_view directory);
// For whoever remembers the ids that a project had.
std::optional<Project> successor(db::Connection& db, const Scope& place);
// Where that project is now: the same place, unless it has moved or joined another.
Scope present_place(db::Connection& db, const Scope& place);
// The project of this id, or what has become of the one that had it: an agent that is at work goes on with it, also
// when machines come to share a wiki and agree on one id.
std::optional<Project> known_by(db::Connection& db, const Uuid& id);

// --- The other way round

struct FormerName {
  std::string workspace;
  std::string name;
};
std::vector<FormerName> former_names(db::Connection& db, const Uuid& project);
// Where its files lay, or those of projects that joined it: the wiki's history knows them by that.
std::vector<Scope> former_places(db::Connection& db, const Uuid& project);

}  // namespace orvane::projects
