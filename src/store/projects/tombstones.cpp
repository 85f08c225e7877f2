/*
 * Records purges in three tables: purged_scopes for projects and workspaces, purged_sessions for
 * sessions that no project may take, and sessions_kept_out for pairs of session and project. The
 * last two decide what refuses answers; of_project and lift work on the first alone.
 */
#include "store/projects/tombstones.h"

#include <fmt/format.h>

namespace orvane::tombstones {
namespace {

// Its id alone: it may have come from another workspace, where files were left. Without an id, all of a workspace was
// purged.
constexpr std::string_view is_of_project = "(project_id = ?2 OR (workspace_id = ?1 AND project_id = zeroblob(16)))";

}  // namespace

void add_project(db::Connection& db, const Scope& project, Micros now) {
  // Takes the ids from the sessions table, so it finds nothing once the sessions are deleted. A
  // session that was purged earlier keeps its first time.
  db.run("INSERT OR IGNORE INTO purged_sessions SELECT id, ?2 FROM sessions WHERE project_id = ?1",
         project.project, now);
  db.run("INSERT OR REPLACE INTO purged_scopes (workspace_id, project_id, purged_at) VALUES (?1, ?2, ?3)",
         project.workspace, project.project, now);
}

std::optional<Micros> of_project(db::Connection& db, const Scope& project) {
  // MAX gives one row even when nothing matches, with a null that becomes the empty optional.
  return db.value<std::optional<Micros>>(fmt::format("SELECT MAX(purged_at) FROM purged_scopes WHERE {}", is_of_project),
                                         project.workspace, project.project);
}

// The sessions that add_project noted stay refused.
void lift(db::Connection& db, const Scope& project) {
  db.run(fmt::format("DELETE FROM purged_scopes WHERE {}", is_of_project), project.workspace, project.project);
}

void add_session(db::Connection& db, const Uuid& session, Micros now) {
  db.run("INSERT OR IGNORE INTO purged_sessions (session_id, purged_at) VALUES (?1, ?2)", session, now);
}

void keep_out(db::Connection& db, const Uuid& session, const Uuid& project) {
  db.run("INSERT OR IGNORE INTO sessions_kept_out (session_id, project_id) VALUES (?1, ?2)", session,
         project);
}

bool refuses(db::Connection& db, const Uuid& project, const Uuid& session) {
  return db.value<bool>(
      "SELECT EXISTS (SELECT 1 FROM purged_sessions WHERE session_id = ?1)"
      " OR EXISTS (SELECT 1 FROM sessions_kept_out WHERE session_id = ?1 AND project_id = ?2)",
      session, project);
}

}  // namespace orvane::tombstones
