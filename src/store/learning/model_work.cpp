/*
 * Holds the latest failure of each piece of work in one row, told by pass and subject. A caller
 * reads it with `find`, and writes it anew with `fail` or removes it with `settle`; the counting
 * is left to the caller. `waiting` joins these rows with the failed jobs of the queue for session
 * pages, and leaves out what has a run in `auto_improve_runs` since its failure.
 */
#include "store/learning/model_work.h"

#include "base/text.h"

namespace orvane {

// These names are stored in the column `pass` and compared there, so rows written under a former
// name would no longer be found.
const record::Names& names_of(ModelPass) {
  static const record::Names names("ModelPass", {{ModelPass::session_page, "session-page"},
                                                 {ModelPass::review, "review"},
                                                 {ModelPass::comparison, "comparison"}});
  return names;
}

namespace model_work {

// The scope of the piece plays no part in the search. Nothing means that it has not failed, or
// that the failure was settled.
std::optional<Failure> find(db::Connection& db, const Piece& piece) {
  db::Rows rows = db.query(
      "SELECT attempts, failed_at, next_attempt_at, last_error FROM model_work"
      " WHERE pass = ?1 AND subject = ?2",
      record::name(piece.pass), piece.subject);
  if (!rows.next()) return std::nullopt;
  const db::Row& row = rows.row();
  return Failure{row.get<int>(0), row.get<Micros>(1), row.get<std::optional<Micros>>(2),
                 row.get<std::string>(3)};
}

// Replaces the whole row and adds nothing up: `attempts` must already include this failure. An
// empty `next_attempt_at` becomes NULL, which `waiting` takes as given up. Only the stored error
// is shortened; the caller's stays whole.
void fail(db::Connection& db, const Piece& piece, const Failure& failure) {
  db.run(
      "INSERT OR REPLACE INTO model_work (pass, subject, workspace_id, project_id, attempts,"
      " failed_at, next_attempt_at, last_error) VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8)",
      record::name(piece.pass), piece.subject, piece.scope.workspace, piece.scope.project,
      failure.attempts, failure.failed_at, failure.next_attempt_at,
      text::shortened_to_characters(failure.error, 1024));
}

void settle(db::Connection& db, const Piece& piece) {
  db.run("DELETE FROM model_work WHERE pass = ?1 AND subject = ?2", record::name(piece.pass),
         piece.subject);
}

// Strictly later: a run at exactly `time` doesn't count, nor does one whose provider is 'none'.
bool has_answered_since(db::Connection& db, Micros time) {
  return db.value<bool>(
      "SELECT EXISTS (SELECT 1 FROM auto_improve_runs WHERE created_at > ?1 AND provider <> 'none')",
      time);
}

std::vector<Waiting> waiting(db::Connection& db, Micros now) {
  // The week limits only what was given up. A failure of eight days ago is still listed if it has
  // a next attempt, and left out if it has none.
  constexpr Micros week = 7 * micros_per_day;
  std::vector<Waiting> found;
  // `IS NULL` is 0 for work that is tried again, which therefore comes first, the soonest on top;
  // the limit of 50 cuts what was given up before anything else. Work whose project is gone falls
  // out with the inner join. The sessions are joined from the left, because the subject of a
  // comparison is a project and finds no session.
  for (const db::Row& row : db.query(
           "WITH work AS (SELECT pass, subject, project_id, attempts, next_attempt_at, last_error"
           "  FROM model_work WHERE (next_attempt_at IS NOT NULL OR failed_at > ?1)"
           // Somebody may have asked for it in the meantime.
           "  AND NOT EXISTS (SELECT 1 FROM auto_improve_runs r"
           "   WHERE r.session_id = subject AND r.created_at >= failed_at)"
           " UNION ALL SELECT 'session-page', session_id, project_id, attempts, next_attempt_at,"
           "  last_error FROM session_consolidation_jobs"
           "  WHERE state = 'pending' AND attempts > 0 AND last_error IS NOT NULL)"
           " SELECT work.pass, w.name, p.name, s.id, work.attempts, work.next_attempt_at,"
           " work.last_error FROM work JOIN projects p ON p.id = work.project_id"
           " JOIN workspaces w ON w.id = p.workspace_id LEFT JOIN sessions s ON s.id = work.subject"
           " ORDER BY work.next_attempt_at IS NULL, work.next_attempt_at, work.subject LIMIT 50",
           now - week)) {
    // Empty where the subject is no session, or one that no longer exists.
    const auto session = row.get<std::optional<Uuid>>(3);
    const auto next = row.get<std::optional<Micros>>(5);
    found.push_back({.pass = row.get<std::string>(0),
                     .workspace = row.get<std::string>(1),
                     .project = row.get<std::string>(2),
                     .session_id = session ? std::optional(session->text()) : std::nullopt,
                     .attempts = row.get<std::uint32_t>(4),
                     .next_attempt_at = next ? std::optional(rfc3339(*next)) : std::nullopt,
                     .last_error = row.get<std::string>(6)});
  }
  return found;
}

// Ties each member to the name it has in the record. A member added to the struct needs an entry
// here as well. The table is built at the first call and shared from then on.
const record::Table& Waiting::table() {
  using W = Waiting;
  static const auto table = record::Table::of<W>(
      "WaitingModelWork", {
                              record::required<&W::pass>("pass"),
                              record::required<&W::workspace>("workspace"),
                              record::required<&W::project>("project"),
                              record::optional<&W::session_id>("session_id").left_out(),
                              record::required<&W::attempts>("attempts"),
                              record::optional<&W::next_attempt_at>("next_attempt_at").left_out(),
                              record::required<&W::last_error>("last_error"),
                          });
  return table;
}

}  // namespace model_work
}  // namespace orvane
