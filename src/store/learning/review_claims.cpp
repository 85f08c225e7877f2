/*
 * Finds ended sessions that are due for a review and lets one reviewer at a time take each. A
 * server calls begin first, then looks for candidates round by round and takes each with claim,
 * which tests the same condition again, since time has passed between the two. The SQL fragments
 * at the top are shared, so that both agree on what is due; they expect the aliases s and c in the
 * statement around them. A claim stays under way until a run is recorded or a failure is noted on
 * it.
 */
#include "store/learning/review_claims.h"

#include <fmt/format.h>

#include "store/maintenance_jobs.h"
#include "store/sessions/news.h"

namespace orvane::review_claims {
namespace {

// Conditions for a session `s` and a claim `c` of it. Sessions go on after their end, and then end
// again: what was done before has no say in that, unless next to nothing was said since. The "+"
// keeps SQLite from looking through all runs by their time, for each session.
const std::string& is_unreviewed() {
  // Say a session ended at 100 and a run was made at 120: it is reviewed. If it goes on and ends
  // again at 200, the run at 120 is older than that end, and counts only if the observations after
  // 120 tell nothing.
  static const std::string condition = fmt::format(
      "NOT EXISTS (SELECT 1 FROM auto_improve_runs r WHERE r.workspace_id = s.workspace_id"
      " AND r.project_id = s.project_id AND r.session_id = s.id AND (+r.created_at >= s.ended_at"
      " OR NOT {}))",
      sessions::tells_something(
          "(SELECT * FROM observations WHERE session_id = s.id AND created_at > r.created_at)"));
  return condition;
}
// A claim has no state column: it is under way while it has no failure and no run of its session
// since claimed_at.
constexpr std::string_view is_under_way =
    "c.last_failed_at IS NULL AND NOT EXISTS (SELECT 1 FROM auto_improve_runs r"
    " WHERE r.session_id = c.session_id AND +r.created_at >= c.claimed_at)";
// A failure before the latest end does not count, so a session that went on starts afresh.
constexpr std::string_view has_failed = "c.last_failed_at >= s.ended_at";

// A failure at this end of the session, see model_work.h.
constexpr std::string_view failure =
    "(SELECT {} FROM model_work w WHERE w.pass = 'review' AND w.subject = s.id"
    " AND w.failed_at >= s.ended_at)";

// Neither reviewed nor given up, and nobody is at it.
std::string is_due(int now) {
  // The argument now is the number of the SQL parameter that holds the time, not the time itself.
  // No next attempt means given up for this end. With a next attempt at 500 the session waits at
  // 499 and is due at 500. Without a failure row the subquery is NULL, which COALESCE turns into
  // "does not wait".
  const std::string waits =
      fmt::format(fmt::runtime(failure),
                  fmt::format("w.next_attempt_at IS NULL OR w.next_attempt_at > ?{}", now));
  // AND binds tighter than OR: a claim blocks if it is under way, or if it failed at this end with
  // its attempts used up. A failed claim with fewer attempts leaves the session due.
  return fmt::format(
      "{} AND NOT COALESCE({}, 0) AND NOT EXISTS (SELECT 1 FROM auto_improve_scheduler_claims c"
      " WHERE c.session_id = s.id AND ({} OR {} AND c.attempts >= {}))",
      is_unreviewed(), waits, is_under_way, has_failed, most_attempts);
}

}  // namespace

void begin(db::Connection& db, Micros now, bool has_calendar) {
  constexpr Micros month = 30 * micros_per_day;
  // Projects of older databases have no state yet.
  db.run(
      "INSERT OR IGNORE INTO auto_improve_scheduler_state"
      " (workspace_id, project_id, watermark_ended_at, initialized_at, updated_at)"
      " SELECT workspace_id, id, 0, ?1, ?1 FROM projects",
      now);
  // The rows must exist before this, so that the update reaches new projects too, and the last
  // success must be read before note_round overwrites it. After 31 days without a round all
  // projects move their watermark to now; after 29 they keep it. Without a calendar the age is
  // ignored, but a first start still moves them.
  const auto last = maintenance_jobs::last_success(db, MaintenanceJob::reviews);
  if (!last || (has_calendar && *last < now - month))
    db.run("UPDATE auto_improve_scheduler_state SET watermark_ended_at = ?1, updated_at = ?1", now);
  note_round(db, now);
}

void note_round(db::Connection& db, Micros now) {
  // The next begin measures its month from this time, so rounds that find nothing to review count
  // as well.
  maintenance_jobs::record_success(db, MaintenanceJob::reviews, now);
}

std::vector<Candidate> candidates(db::Connection& db, const Scope& scope, Micros ended_until,
                                  std::int64_t limit, Micros now) {
  // Sorted by the later of end and next attempt: a session that ended at 100 and may be retried
  // from 300 comes after one that ended at 250. COALESCE is needed because MAX with a NULL
  // argument gives NULL in SQLite. The watermark itself is excluded, ended_until included.
  static const std::string statement = fmt::format(
      "SELECT s.id, s.ended_at FROM auto_improve_scheduler_state st"
      " JOIN sessions s ON s.workspace_id = st.workspace_id AND s.project_id = st.project_id"
      " WHERE st.workspace_id = ?1 AND st.project_id = ?2 AND s.ended_at > st.watermark_ended_at"
      " AND s.ended_at <= ?3 AND {} ORDER BY MAX(s.ended_at, COALESCE({}, 0)), s.started_at LIMIT ?4",
      is_due(5), fmt::format(fmt::runtime(failure), "w.next_attempt_at"));
  std::vector<Candidate> found;
  for (const db::Row& row :
       db.query(statement, scope.workspace, scope.project, ended_until, limit, now))
    found.push_back({row.get<Uuid>(0), row.get<Micros>(1)});
  return found;
}

bool claim(db::Connection& db, const Scope& scope, const Candidate& candidate, Micros now) {
  // Test and claim are one statement, so two callers cannot both find the session free. The
  // comparison with ended_at fails if it has ended anew since it was listed. An old claim is
  // reused, and its last_failed_at must be cleared, or the new claim would not count as under way.
  static const std::string statement = fmt::format(
      "INSERT INTO auto_improve_scheduler_claims"
      " (workspace_id, project_id, session_id, claimed_at, attempts)"
      " SELECT s.workspace_id, s.project_id, s.id, ?4, 0 FROM sessions s"
      " WHERE s.id = ?3 AND s.workspace_id = ?1 AND s.project_id = ?2 AND s.ended_at = ?5 AND {}"
      " ON CONFLICT (session_id) DO UPDATE SET claimed_at = excluded.claimed_at,"
      "  attempts = excluded.attempts, last_failed_at = NULL",
      is_due(4));
  // No row written means that the session was not free or not the same any more.
  return db.run(statement, scope.workspace, scope.project, candidate.session, now,
                candidate.ended_at) == 1;
}

void release(db::Connection& db, const Uuid& session) {
  // Ends the claim without raising attempts, so the claim no longer holds the session back; a wait
  // in model_work still does. A failure already noted is kept.
  db.run(
      "UPDATE auto_improve_scheduler_claims SET last_failed_at = claimed_at"
      " WHERE session_id = ?1 AND last_failed_at IS NULL",
      session);
}

std::vector<Interrupted> park_interrupted(db::Connection& db, Micros now) {
  // Takes in the claims under way of all projects, whoever made them, so it has to run before this
  // server claims anything.
  static const std::string list = fmt::format(
      "SELECT c.workspace_id, c.project_id, c.session_id"
      " FROM auto_improve_scheduler_claims c WHERE {}"
      " ORDER BY c.claimed_at, c.session_id",
      is_under_way);
  // The list is complete before the updates begin, as they change the very column that the query
  // selects by.
  std::vector<Interrupted> parked;
  for (const db::Row& row : db.query(list))
    parked.push_back({{row.get<Uuid>(0), row.get<Uuid>(1)}, row.get<Uuid>(2)});
  // Full attempts and a failure at now make is_due refuse the session until it ends again.
  for (const Interrupted& interrupted : parked)
    db.run(
        "UPDATE auto_improve_scheduler_claims SET attempts = ?2, last_failed_at = ?3, last_error ="
        " 'interrupted by server shutdown or crash before a review run was recorded; rerun"
        " manually with orvane auto-improve --session-id <id>' WHERE session_id = ?1",
        interrupted.session, most_attempts, now);
  return parked;
}

std::optional<Uuid> latest_unreviewed(db::Connection& db, const Scope& scope,
                                      const OwnerVisibility& visibility) {
  // Neither watermark nor claims are asked, so old and parked sessions can be found here too.
  static const std::string statement = fmt::format(
      "SELECT s.id FROM sessions s WHERE s.workspace_id = ?1 AND s.project_id = ?2"
      " AND s.ended_at IS NOT NULL AND {} AND {} ORDER BY s.ended_at DESC, s.started_at DESC"
      " LIMIT 1",
      is_unreviewed(), visible_to_owner("s.actor_user", 3));
  return db.one<Uuid>(statement, scope.workspace, scope.project, visibility.sees_all,
                      visibility.owner);
}

std::int64_t ended_since_comparison(db::Connection& db, const Scope& scope) {
  // Before the first comparison the count starts at the time the state row was made. A project
  // without such a row gives 0.
  return db.value<std::int64_t>(
      "SELECT COUNT(*) FROM auto_improve_scheduler_state st"
      " JOIN sessions s ON s.workspace_id = st.workspace_id AND s.project_id = st.project_id"
      " WHERE st.workspace_id = ?1 AND st.project_id = ?2"
      " AND s.ended_at > COALESCE(st.last_experience_run_at, st.initialized_at)",
      scope.workspace, scope.project);
}

void mark_comparison(db::Connection& db, const Scope& scope, Micros now) {
  // Changes nothing for a project without a state row.
  db.run(
      "UPDATE auto_improve_scheduler_state SET last_experience_run_at = ?3, updated_at = ?3"
      " WHERE workspace_id = ?1 AND project_id = ?2",
      scope.workspace, scope.project, now);
}

}  // namespace orvane::review_claims
