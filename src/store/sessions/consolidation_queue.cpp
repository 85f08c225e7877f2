/*
 * Keeps a queue of jobs in the database, at most one for each session and generation, where a
 * generation is the number of observations the session had. A job is added as pending, and claim()
 * makes it running under a fresh claim id. The holder then ends it with complete(), fail() or
 * release(), which do nothing once the claim has passed to somebody else. Completed generations
 * also mark how far a session has been worked off, which has_news() relies on. The remaining
 * functions reset, settle or count jobs without holding a claim.
 */
#include "store/sessions/consolidation_queue.h"

#include <fmt/format.h>

#include "base/text.h"
#include "store/sessions/news.h"

namespace orvane::consolidation_queue {
namespace {

// The job, as long as this claim holds it.
constexpr std::string_view is_claimed =
    "session_id = ?1 AND generation = ?2 AND claim_id = ?3 AND state = 'running'";

// The first three placeholders belong to the claim, so the values for the changes start at ?4.
// False means that the claim no longer holds the job. As the claim id is cleared, settling the
// same job twice fails the second time.
template <class... Values>
bool settle_claimed(db::Connection& db, std::string_view changes, const Job& job,
                    const Values&... values) {
  const std::string statement = fmt::format(
      "UPDATE session_consolidation_jobs SET claim_id = NULL, {} WHERE {}", changes, is_claimed);
  return db.run(statement, job.session, job.generation, job.claim, values...) > 0;
}

// The query gives the generation. No row, NULL and 0 all mean that there is nothing to work off,
// and no job is made.
void add_generation(db::Connection& db, const Uuid& session, Micros now, std::string_view query) {
  const auto generation =
      db.one<std::optional<std::int64_t>>(query, session).value_or(std::nullopt);
  if (generation.value_or(0) == 0) return;
  // If the session has a job of this generation already, it stays as it is, whatever its state, so
  // adding twice does no harm.
  db.run(
      "INSERT OR IGNORE INTO session_consolidation_jobs (session_id, workspace_id, project_id,"
      " generation, state, requested_at, next_attempt_at)"
      " SELECT id, workspace_id, project_id, ?3, 'pending', ?2, ?2 FROM sessions WHERE id = ?1",
      session, now, generation);
  // The newer generation covers the older observations as well: a pending job of 5 gives way to
  // one of 8. One that is already running goes on.
  db.run(
      "UPDATE session_consolidation_jobs SET state = 'superseded', completed_at = ?2,"
      " claim_id = NULL, last_error = 'superseded by a newer observation generation'"
      " WHERE session_id = ?1 AND state = 'pending' AND generation < ?3",
      session, now, generation);
}

// It failed, and no later end of the session has been worked off.
constexpr std::string_view stands_failed =
    "job.state = 'failed' AND NOT EXISTS (SELECT 1 FROM session_consolidation_jobs newer"
    " WHERE newer.session_id = job.session_id AND newer.state = 'completed'"
    " AND newer.generation > job.generation)";

// Stored in place of an error.
constexpr std::string_view lost_page = "its page was deleted";

}  // namespace

// Gives a condition for a query that names the sessions s. A mark on a lower generation than the
// last end doesn't count, so a session that went on and ended again with more observations is no
// longer held back by it.
std::string has_lost_page() {
  return fmt::format(
      "EXISTS (SELECT 1 FROM session_consolidation_jobs lost WHERE lost.session_id = s.id"
      " AND lost.generation >= s.ended_observation_count AND lost.last_error = '{}')",
      lost_page);
}

// The number stored at the end is taken, and a session that is still open gets no job.
void add(db::Connection& db, const Uuid& ended_session, Micros now) {
  add_generation(
      db, ended_session, now,
      "SELECT ended_observation_count FROM sessions WHERE id = ?1 AND ended_at IS NOT NULL");
}

// An open session has no final number yet, so its observations are counted now.
void add_open(db::Connection& db, const Uuid& session, Micros now) {
  add_generation(db, session, now, "SELECT COUNT(*) FROM observations WHERE session_id = ?1");
}

// A running job is left out, as its claim holder will settle it.
void settle(db::Connection& db, const Uuid& session, Micros now) {
  db.run(
      "UPDATE session_consolidation_jobs"
      " SET state = 'completed', completed_at = ?2, claim_id = NULL, last_error = NULL"
      " WHERE session_id = ?1 AND state IN ('failed', 'pending', 'superseded')",
      session, now);
}

// The order matters: older completed jobs are demoted first, then the latest is made pending. With
// 4 and 9 completed, 4 becomes superseded and 9 pending, so has_news() finds no completed
// generation before 9 and looks at the session from its first observation. If the latest job is
// not completed, the second step changes nothing.
void begin_again(db::Connection& db, const Uuid& session, Micros now) {
  // What was told before is news again.
  db.run(
      "UPDATE session_consolidation_jobs SET state = 'superseded' WHERE session_id = ?1 AND state = 'completed'"
      " AND generation < (SELECT MAX(generation) FROM session_consolidation_jobs WHERE session_id = ?1)",
      session);
  db.run(
      "UPDATE session_consolidation_jobs SET state = 'pending', next_attempt_at = ?2, attempts = 0, last_error = NULL"
      " WHERE session_id = ?1 AND state = 'completed' AND generation ="
      " (SELECT MAX(generation) FROM session_consolidation_jobs WHERE session_id = ?1)",
      session, now);
}

// settle() has to come first: it clears the errors and completes the waiting jobs, so that the
// mark can be put on an existing row. If the row is still running, the conflict clause leaves it
// alone. An open session, or one that ended without observations, gets no mark.
void let_go(db::Connection& db, const Uuid& session, Micros now) {
  settle(db, session, now);
  db.run(
      "INSERT INTO session_consolidation_jobs (session_id, workspace_id, project_id, generation,"
      " state, requested_at, next_attempt_at, completed_at, last_error)"
      " SELECT id, workspace_id, project_id, ended_observation_count, 'completed', ?2, ?2, ?2, ?3"
      " FROM sessions WHERE id = ?1 AND ended_at IS NOT NULL AND ended_observation_count > 0"
      " ON CONFLICT DO UPDATE SET last_error = excluded.last_error WHERE state = 'completed'",
      session, now, lost_page);
}

// For use after the session's stored count has changed. If it fell from 9 to 7, the job of 9 is
// deleted, as it would stand for observations that no longer exist.
void recount(db::Connection& db, const Uuid& session, Micros now) {
  static const std::string statement =
      fmt::format("SELECT EXISTS (SELECT 1 FROM sessions s WHERE s.id = ?1 AND {})", has_lost_page());
  // Asked before the deletion, which may remove the very row that bears the mark. let_go() then
  // puts it on the new count.
  const bool is_let_go = db.value<bool>(statement, session);
  db.run(
      "DELETE FROM session_consolidation_jobs WHERE session_id = ?1 AND generation >"
      " (SELECT ended_observation_count FROM sessions WHERE id = ?1)",
      session);
  if (is_let_go) let_go(db, session, now);
}

// --- Working it off ------------------------------------------------------------------------------

std::optional<Job> claim(db::Connection& db, Micros now, Micros stale) {
  Job job;
  {
    // Due are pending jobs whose time has come and running ones that started at or before the
    // stale limit. Attempts may be used up if no error is stored: a stale job taken over on its
    // last attempt and then released comes back like that, and would otherwise stay pending
    // forever. The project whose last start is longest ago goes first, so a busy one can't starve
    // the others. Within it, sessions that ended over a day before their request come last, since
    // NULL sorts first, and the latest ended of them leads.
    db::Rows due = db.query(
        "WITH due AS MATERIALIZED ("
        "  SELECT * FROM session_consolidation_jobs"
        "  WHERE state = 'pending' AND next_attempt_at <= ?2"
        "   AND (attempts < ?1 OR last_error IS NULL)"
        "  OR state = 'running' AND started_at <= ?3),"
        " history AS MATERIALIZED ("
        "  SELECT workspace_id, project_id, MAX(started_at) AS last_start,"
        "   COUNT(started_at) AS starts FROM session_consolidation_jobs"
        "  WHERE (workspace_id, project_id) IN (SELECT workspace_id, project_id FROM due)"
        "  GROUP BY 1, 2)"
        " SELECT session_id, generation, attempts, state = 'pending' AND attempts < ?1"
        " FROM due JOIN history USING (workspace_id, project_id) JOIN sessions ON sessions.id = session_id"
        // What was over long before has been imported. It waits for what people do now, the latest for the least.
        " ORDER BY COALESCE(last_start, 0), starts,"
        "  CASE WHEN ended_at < requested_at - ?4 THEN -ended_at END, requested_at, generation LIMIT 1",
        most_attempts, now, stale, micros_per_day);
    if (!due.next()) return std::nullopt;
    const db::Row& row = due.row();
    // A pending job with 2 attempts is claimed as its third. A stale one that is taken over keeps
    // its number, and release() needs the difference.
    const bool is_new_attempt = row.get<bool>(3);
    job = {.session = row.get<Uuid>(0),
           .generation = row.get<std::int64_t>(1),
           .claim = Uuid::generate(),
           .attempts = row.get<int>(2) + is_new_attempt,
           .is_new_attempt = is_new_attempt};
  }
  // The new claim id shuts out a former holder, whose settling now matches no row. The new start
  // time begins the stale period again.
  db.run(
      "UPDATE session_consolidation_jobs SET state = 'running', started_at = ?3,"
      " completed_at = NULL, attempts = ?4, claim_id = ?5, last_error = NULL"
      " WHERE session_id = ?1 AND generation = ?2",
      job.session, job.generation, now, job.attempts, job.claim);
  return job;
}

// Skips as many observations, in the order of rowid, as the latest completed generation before
// this one counted: with 4 completed, a job of 9 looks from the fifth on. Without a completed one
// it looks at all. LIMIT -1 sets no limit and is there because SQLite takes no OFFSET without one.
bool has_news(db::Connection& db, const Job& job) {
  static const std::string sql =
      "SELECT " +
      sessions::tells_something(
          "(SELECT * FROM observations WHERE session_id = ?1 ORDER BY rowid LIMIT -1 OFFSET"
          " (SELECT COALESCE(MAX(generation), 0) FROM session_consolidation_jobs"
          " WHERE session_id = ?1 AND generation < ?2 AND state = 'completed'))");
  return db.value<bool>(sql, job.session, job.generation);
}

// False tells the caller that another claim has taken the job, and that nothing was recorded.
bool complete(db::Connection& db, const Job& job, Micros now) {
  return settle_claimed(db, "state = 'completed', completed_at = ?4, last_error = NULL", job, now);
}

// Another try needs both a time and attempts that are left. claim() has already counted the
// present attempt, so the job that reaches most_attempts fails for good even with a time given.
bool fail(db::Connection& db, const Job& job, std::string_view error,
          std::optional<Micros> retry_at, Micros now) {
  const std::string kept = text::shortened_to_characters(error, 1024);
  if (retry_at && job.attempts < most_attempts)
    return settle_claimed(
        db, "state = 'pending', next_attempt_at = ?4, started_at = NULL, last_error = ?5", job,
        *retry_at, kept);
  return settle_claimed(db, "state = 'failed', completed_at = ?4, last_error = ?5", job, now, kept);
}

// Gives the job back without blame: if the claim raised the attempts from 2 to 3, they return to
// 2. A takeover raised nothing, so nothing is taken off.
bool release(db::Connection& db, const Job& job, Micros due) {
  return settle_claimed(db,
                        "state = 'pending', next_attempt_at = ?4, started_at = NULL,"
                        " attempts = MAX(attempts - ?5, 0)",
                        job, due, job.is_new_attempt);
}

// Picks jobs by the exact text of the stored error, both failed ones and those waiting for a later
// time. Attempts are kept, so this can't go on without end. A session's older generations are
// passed over once it has a newer one, and the longest requested go first when the limit is short.
int requeue_unreached(db::Connection& db, Micros now, std::int64_t limit) {
  return db.run(
      "UPDATE session_consolidation_jobs"
      " SET state = 'pending', next_attempt_at = ?1, started_at = NULL,"
      " completed_at = NULL, claim_id = NULL"
      " WHERE (session_id, generation) IN ("
      "  SELECT session_id, generation FROM session_consolidation_jobs job"
      "  WHERE last_error IN (?2, ?3) AND attempts < ?4"
      "  AND (state = 'failed' OR state = 'pending' AND next_attempt_at > ?1)"
      "  AND NOT EXISTS (SELECT 1 FROM session_consolidation_jobs newer"
      "   WHERE newer.session_id = job.session_id AND newer.generation > job.generation)"
      "  ORDER BY requested_at, generation LIMIT ?5)",
      now, unreached_errors[0], unreached_errors[1], most_attempts, limit);
}

// Jobs that are due already keep their time, and running ones are not touched.
void hurry(db::Connection& db, Micros now) {
  db.run(
      "UPDATE session_consolidation_jobs SET next_attempt_at = ?1"
      " WHERE state = 'pending' AND next_attempt_at > ?1",
      now);
}

// --- For operators -------------------------------------------------------------------------------

Report report(db::Connection& db) {
  constexpr int most_failed = 20;
  // A failed job no longer counts once a later generation of its session is completed. Generation
  // 5 failed and 8 completed leaves nothing to report.
  static const std::string count_failed =
      fmt::format("SELECT COUNT(*) FROM session_consolidation_jobs job WHERE {}", stands_failed);
  static const std::string list_failed = fmt::format(
      "SELECT session_id, attempts, completed_at, last_error"
      " FROM session_consolidation_jobs job WHERE {}"
      " ORDER BY completed_at DESC LIMIT {}",
      stands_failed, most_failed);
  Report report;
  // Failed jobs are left out here because the plain count would include those made good since.
  // Superseded ones are not reported, so the numbers need not add up to all rows.
  for (const db::Row& row :
       db.query("SELECT state, COUNT(*) FROM session_consolidation_jobs GROUP BY state")) {
    const auto state = row.get<std::string_view>(0);
    const auto count = row.get<std::uint64_t>(1);
    if (state == "pending") report.pending = count;
    if (state == "running") report.running = count;
    if (state == "completed") report.completed = count;
  }
  report.failed = db.value<std::uint64_t>(count_failed);
  // The list ends after the 20 latest failures, while the count above covers all of them.
  for (const db::Row& row : db.query(list_failed))
    report.failed_sessions.push_back({row.get<Uuid>(0).text(), row.get<std::uint32_t>(1),
                                      row.get<std::optional<Micros>>(2).value_or(0),
                                      row.get<std::optional<std::string>>(3).value_or("")});
  return report;
}

const record::Table& FailedSession::table() {
  using S = FailedSession;
  static const auto table = record::Table::of<S>(
      "FailedConsolidationSession", {
                                        record::required<&S::session_id>("session_id"),
                                        record::required<&S::attempts>("attempts"),
                                        record::required<&S::failed_at_us>("failed_at_us"),
                                        record::required<&S::last_error>("last_error"),
                                    });
  return table;
}

// report() leaves the two pause fields unset, so a caller that knows of a pause has to fill them
// in.
const record::Table& Report::table() {
  using R = Report;
  static const auto table = record::Table::of<R>(
      "ConsolidationQueueStatus", {
                                      record::required<&R::pending>("pending"),
                                      record::required<&R::running>("running"),
                                      record::required<&R::completed>("completed"),
                                      record::required<&R::failed>("failed"),
                                      record::required<&R::failed_sessions>("failed_sessions"),
                                      record::optional<&R::paused_until>("paused_until").left_out(),
                                      record::optional<&R::pause_reason>("pause_reason").left_out(),
                                  });
  return table;
}

}  // namespace orvane::consolidation_queue
