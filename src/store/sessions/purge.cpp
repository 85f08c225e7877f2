#include "store/sessions/purge.h"

#include "core/page_path.h"
#include "store/pages/pages.h"
#include "store/people/audit_log.h"

namespace orvane::sessions {

Purge purge(db::Connection& db, const Uuid& session, const Scope& project,
            const std::optional<Uuid>& by, Micros now) {
  Purge purge;
  purge.collateral_observations_deleted = db.value<std::uint64_t>(
      "SELECT COUNT(*) FROM observations WHERE session_id = ?1 AND project_id <> ?2", session,
      project.project);
  purge.collateral_handoffs_denulled = db.value<std::uint64_t>(
      "SELECT COUNT(*) FROM handoffs WHERE project_id <> ?2 AND (from_session_id = ?1 OR accepted_by_session = ?1)",
      session, project.project);

  const std::string path = page_path::of_session(session);
  purge.pages_deleted = db.value<std::uint64_t>(
      "SELECT COUNT(*) FROM pages WHERE workspace_id = ?1 AND project_id = ?2 AND path = ?3",
      project.workspace, project.project, path);
  if (pages::remove(db, project, path, by)) purge.removed_paths.push_back(path);

  db.run(
      "DELETE FROM auto_improve_rejections"
      " WHERE source_run_id IN (SELECT id FROM auto_improve_runs WHERE session_id = ?1)",
      session);
  purge.auto_improve_runs_deleted = static_cast<std::uint64_t>(
      db.run("DELETE FROM auto_improve_runs WHERE session_id = ?1 AND project_id = ?2", session,
             project.project));
  purge.handoffs_deleted = static_cast<std::uint64_t>(
      db.run("DELETE FROM handoffs WHERE from_session_id = ?1 AND project_id = ?2", session,
             project.project));
  for (const db::Row& row : db.query(
           "SELECT created_at, kind, title FROM observations WHERE session_id = ?1 AND project_id = ?2", session,
           project.project))
    purge.events.push_back({row.get<Micros>(0), row.get<std::string>(1), row.get<std::string>(2)});
  purge.observations_deleted = static_cast<std::uint64_t>(
      db.run("DELETE FROM observations WHERE session_id = ?1 AND project_id = ?2", session,
             project.project));
  // These know the session only by its name.
  db.run("DELETE FROM profile_candidates WHERE source_kind = 'prompt' AND source_ref = ?1",
         "session:" + session.text());
  db.run("DELETE FROM query_page_signals WHERE last_session = ?1", session.text());
  db.run("DELETE FROM retrieval_history WHERE session_id = ?1", session);

  db.run(
      "INSERT INTO purged_sessions (session_id, workspace_id, project_id, purged_at) VALUES (?1, ?2, ?3, ?4)"
      " ON CONFLICT (session_id) DO UPDATE SET purged_at = excluded.purged_at",
      session, project.workspace, project.project, now);
  db.run("DELETE FROM sessions WHERE id = ?1", session);
  audit::record(db,
                {.op = "purge_session",
                 .workspace = project.workspace,
                 .project = project.project,
                 .author = by},
                now);
  return purge;
}

}  // namespace orvane::sessions
