/*
 * Counts and deletes what has grown old in one project: observations of sessions that are done,
 * workstream events, and the tools linked to a model's calls. Each count shares its FROM and WHERE
 * text with the matching delete, so both agree on which rows are due. Those texts take workspace,
 * project and cut-off as ?1 to ?3, and callers must bind in that order. After observations go,
 * prune corrects the counts of their sessions and writes an audit record.
 */
#include "store/care/pruning.h"

#include <fmt/format.h>
#include <set>

#include "base/json.h"
#include "store/clock.h"
#include "store/people/audit_log.h"
#include "store/sessions/consolidation_queue.h"

namespace orvane::pruning {
namespace {

// Both statements select the same rows by it. A session that went on after its end has more
// observations than that covered.
std::string with_done_sessions(std::string_view rest) {
  // AND binds tighter than OR in the job test: a running job holds a session back in either case,
  // a pending one only if ?4, has_model, is true.
  return fmt::format(
      "WITH done AS MATERIALIZED ("
      " SELECT s.id FROM sessions s WHERE s.id IN (SELECT session_id FROM observations"
      "   WHERE workspace_id = ?1 AND project_id = ?2 AND created_at < ?3)"
      " AND s.ended_at IS NOT NULL AND (s.summary_page_id IS NOT NULL OR {})"
      " AND s.ended_observation_count >= (SELECT COUNT(*) FROM observations"
      " WHERE session_id = s.id)"
      " AND NOT EXISTS (SELECT 1 FROM session_consolidation_jobs j WHERE j.session_id = s.id"
      "   AND (j.state = 'running' OR ?4 AND j.state = 'pending'))) {}",
      consolidation_queue::has_lost_page(), rest);
}

// Dated before ?3 by the clock of that time, which an index finds, and by the present one.
std::string is_old(std::string_view time) {
  // by_present_clock never yields less than the stored time, so the first test drops no row that
  // the second would take.
  return fmt::format("{} < ?3 AND {} < ?3", time, clock::by_present_clock(time));
}

const std::string old_observations =
    "FROM observations o JOIN done ON done.id = o.session_id"
    " WHERE o.workspace_id = ?1 AND o.project_id = ?2 AND " + is_old("o.created_at");

const std::string old_call_tools =
    "FROM sessions s JOIN token_calls c ON c.session_id = s.id"
    " JOIN token_call_tools t ON t.session_id = c.session_id AND t.call_id = c.call_id"
    " WHERE s.workspace_id = ?1 AND s.project_id = ?2 AND s.ended_at IS NOT NULL AND " +
    is_old("c.observed_at");

}  // namespace

std::int64_t count(db::Connection& db, const OldObservations& old) {
  static const std::string statement =
      with_done_sessions(fmt::format("SELECT COUNT(*) {}", old_observations));
  return db.value<std::int64_t>(statement, old.scope.workspace, old.scope.project, old.before,
                                old.has_model);
}

Pruned prune(db::Connection& db, const OldObservations& old, std::int64_t limit) {
  // This runs ahead of the early return, so old events go even when no observation is due. Pruned
  // does not count them.
  static const std::string workstreams = fmt::format(
      "DELETE FROM workstream_events AS e WHERE workstream_id IN"
      " (SELECT id FROM workstreams WHERE workspace_id = ?1 AND project_id = ?2) AND {}",
      is_old("e.created_at"));
  db.run(workstreams, old.scope.workspace, old.scope.project, old.before);
  static const std::string statement = with_done_sessions(fmt::format(
      "DELETE FROM observations WHERE id IN (SELECT o.id {} ORDER BY o.created_at LIMIT ?5)"
      " RETURNING session_id",
      old_observations));
  Pruned pruned;
  std::set<Uuid> sessions;
  for (const db::Row& row : db.query(statement, old.scope.workspace, old.scope.project, old.before,
                                     old.has_model, limit)) {
    sessions.insert(row.get<Uuid>(0));
    ++pruned.observations;
  }
  if (pruned.observations == 0) return pruned;

  const Micros now = now_micros();
  for (const Uuid& session : sessions) {
    // The done test compares this count with the rows that are there. Say a session ended with 10
    // and 8 are deleted: left at 10, it would still pass as done after 3 new observations (10 >=
    // 5). Set to 2, it fails as soon as one arrives (2 < 3).
    db.run(
        "UPDATE sessions SET ended_observation_count ="
        " (SELECT COUNT(*) FROM observations WHERE session_id = ?1) WHERE id = ?1",
        session);
    consolidation_queue::recount(db, session, now);
  }
  audit::record(db,
                {.op = "prune_observations",
                 .workspace = old.scope.workspace,
                 .project = old.scope.project,
                 .detail = json::write({{"deleted", pruned.observations}})},
                now);
  pruned.sessions.assign(sessions.begin(), sessions.end());
  return pruned;
}

std::int64_t count_call_tools(db::Connection& db, const Scope& scope, Micros before) {
  static const std::string statement = fmt::format("SELECT COUNT(*) {}", old_call_tools);
  return db.value<std::int64_t>(statement, scope.workspace, scope.project, before);
}

std::int64_t prune_call_tools(db::Connection& db, const Scope& scope, Micros before,
                              std::int64_t limit) {
  // The rows are found through a join, so the delete names them by four columns. Without an ORDER
  // BY, it is open which of the due rows go first.
  static const std::string statement = fmt::format(
      "DELETE FROM token_call_tools WHERE (session_id, call_id, tool_id, relation) IN"
      " (SELECT t.session_id, t.call_id, t.tool_id, t.relation {} LIMIT ?4)",
      old_call_tools);
  return db.run(statement, scope.workspace, scope.project, before, limit);
}

}  // namespace orvane::pruning
