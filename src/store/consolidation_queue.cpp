/*
 * Keeps the jobs that turn ended sessions into pages: add queues one under the session's count of
 * observations at its end, the generation, and settle closes those no longer needed.
 */
#include "store/consolidation_queue.h"

namespace orvane::consolidation_queue {

void add(db::Connection& db, const Uuid& ended_session, Micros now) {
  db.run(
      "INSERT OR IGNORE INTO session_consolidation_jobs (session_id, workspace_id, project_id,"
      " generation, state, requested_at, next_attempt_at)"
      " SELECT id, workspace_id, project_id, ended_observation_count, 'pending', ?2, ?2"
      " FROM sessions WHERE id = ?1 AND ended_at IS NOT NULL AND ended_observation_count > 0",
      ended_session, now);
  // With a job waiting at generation 5 and the session ended again at 8, the one at 5 is
  // superseded. A running job is left alone.
  db.run(
      "UPDATE session_consolidation_jobs SET state = 'superseded', completed_at = ?2,"
      " claim_id = NULL, last_error = 'superseded by a newer observation generation'"
      " WHERE session_id = ?1 AND state = 'pending' AND generation <"
      " (SELECT ended_observation_count FROM sessions WHERE id = ?1)",
      ended_session, now);
}

void settle(db::Connection& db, const Uuid& session, Micros now) {
  // A running job is not among these states, so it keeps its claim.
  db.run("UPDATE session_consolidation_jobs"
         " SET state = 'completed', completed_at = ?2, claim_id = NULL, last_error = NULL"
         " WHERE session_id = ?1 AND state IN ('failed', 'pending', 'superseded')",
         session, now);
}

}  // namespace orvane::consolidation_queue
