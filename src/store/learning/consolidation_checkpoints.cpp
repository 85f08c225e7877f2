/*
 * Keeps the answers for one session under keys that the caller chooses. `all` hands over whatever
 * there is, without regard to order or gaps, so a caller looks up each part by its key and asks
 * the model only for those it doesn't find.
 */
#include "store/learning/consolidation_checkpoints.h"

namespace orvane::consolidation_checkpoints {

std::map<std::string, std::string> all(db::Connection& db, const observations::Part& session) {
  std::map<std::string, std::string> answers;
  for (const db::Row& row :
       db.query("SELECT chunk_fingerprint, extraction_json FROM consolidation_chunk_progress"
                " WHERE workspace_id = ?1 AND project_id = ?2 AND session_id = ?3",
                session.scope.workspace, session.scope.project, session.session))
    answers.emplace(row.get<std::string>(0), row.get<std::string>(1));
  return answers;
}

// The same key within a session overwrites the earlier answer and its time; other sessions may use
// the same key.
void keep(db::Connection& db, const observations::Part& session, std::string_view key,
          std::string_view answer, Micros now) {
  db.run(
      "INSERT OR REPLACE INTO consolidation_chunk_progress"
      " (workspace_id, project_id, session_id, chunk_fingerprint, extraction_json, created_at)"
      " VALUES (?1, ?2, ?3, ?4, ?5, ?6)",
      session.scope.workspace, session.scope.project, session.session, key, answer, now);
}

// Goes by the session and not by keys, so answers under keys that are no longer asked for
// disappear as well.
void clear(db::Connection& db, const observations::Part& session) {
  db.run(
      "DELETE FROM consolidation_chunk_progress"
      " WHERE workspace_id = ?1 AND project_id = ?2 AND session_id = ?3",
      session.scope.workspace, session.scope.project, session.session);
}

}  // namespace orvane::consolidation_checkpoints
