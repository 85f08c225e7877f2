// The projects of the workspaces: what they are called and which repository they are about.
//
// How to find the one that somebody means: project_lookup.h. Who may: access.h.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/sqlite.h"
#include "base/time.h"
#include "core/repository_identity.h"
#include "core/scope.h"
#include "store/access.h"

namespace orvane::projects {

struct Project {
  Scope scope;
  std::string workspace_name;
  std::string name;
  std::optional<std::string> repo_path{};  // of the checkout in which it was first seen
  std::optional<RepositoryIdentity> identity{};
  AccessMode access_mode = AccessMode::open;
};

// For statements that select projects `p`: their beginning, and what they give.
constexpr std::string_view select =
    "SELECT p.workspace_id, p.id, w.name, p.name, p.repo_path, p.identity, p.identity_source,"
    " p.access_mode"
    " FROM projects p JOIN workspaces w ON w.id = p.workspace_id";
Project from_row(const db::Row& row);

std::optional<Project> get(db::Connection& db, const Uuid& project);
std::vector<Project> all(db::Connection& db);

// Those whose checkouts hold the directory, the innermost first. Homes and the folders above them are no checkouts,
// even if somebody once worked there: else all that people do below them would be one project. `home` is that of the
// server's user, wherever it lies.
std::vector<Project> around(db::Connection& db, const Uuid& workspace, std::string_view directory,
                            const std::optional<std::string>& home);

// Where an agent worked last, if that was after `since`.
std::optional<Project> last_active(db::Connection& db, Micros since);

// Fails when the project is gone or in another workspace.
Project require(db::Connection& db, const Scope& scope);

// --- Making and changing them --------------------------------------------------------------------

struct NewProject {
  std::string_view name;
  std::optional<std::string> repo_path{};
  std::optional<RepositoryIdentity> identity{};
  std::optional<Uuid> creator{};  // Viewer::person
};

// `mode` is that of ordinary projects (Store::new_projects); reserved ones have their own.
Uuid create(db::Connection& db, const Uuid& workspace, const NewProject& project, AccessMode mode);

// One that goes on with work of another: the same people may read and write it, and it belongs to the same maker.
Uuid create_like(db::Connection& db, const Uuid& workspace, const Project& other, const NewProject& project,
                 AccessMode mode);

// For projects that come back from their files, with the ids that these name. Fails when the id
// belongs to a project that differs.
void restore(db::Connection& db, const Project& project, AccessMode mode);

// `op` is what the audit log shows.
void rename(db::Connection& db, const Scope& scope, std::string_view name,
            const std::optional<Uuid>& author, std::string_view op = "rename_project");

// Notes where the first agent works on a project that was made without a checkout, or where its folder is by now.
void settle(db::Connection& db, const Project& project, std::string_view directory, bool has_moved = false);

}  // namespace orvane::projects
