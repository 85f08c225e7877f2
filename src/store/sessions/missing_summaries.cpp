/*
 * Finds ended sessions that have no summary page and may get one, and ties a page to such a
 * session. A caller takes a Session from list, makes a page for it and hands both to link. Both
 * statements share the condition of is_eligible, so a session that was purged or queued in the
 * meantime is not linked.
 */
#include "store/sessions/missing_summaries.h"

#include <fmt/format.h>
#include <limits>

#include "store/sessions/consolidation_queue.h"
#include "store/sessions/observations.h"

namespace orvane::missing_summaries {
namespace {

// Gives SQL text, not an answer: it names the columns by the alias s, so a statement that uses it
// must call its sessions row s.
std::string is_eligible() {
  return "s.summary_page_id IS NULL AND NOT " + consolidation_queue::has_lost_page() +
         " AND NOT EXISTS (SELECT 1 FROM purged_sessions WHERE session_id = s.id)"
         " AND NOT EXISTS (SELECT 1 FROM sessions_kept_out"
         "  WHERE session_id = s.id AND project_id = s.project_id)"
         " AND NOT EXISTS (SELECT 1 FROM purged_scopes t WHERE t.workspace_id = s.workspace_id"
         "  AND (t.project_id = s.project_id OR t.project_id = zeroblob(16)))"
         " AND NOT EXISTS (SELECT 1 FROM session_consolidation_jobs j WHERE j.session_id = s.id"
         "  AND j.state IN ('pending', 'running'))";
}

}  // namespace

// Goes on by place, not by offset: after (5, id) come later ids that ended at 5, then those that
// ended at 7. A session without ended_at fails the comparison with `before` and is left out.
std::vector<Session> list(db::Connection& db, Micros before, std::int64_t limit,
                          const std::optional<Place>& after, const std::optional<Scope>& project) {
  static const std::string statement = fmt::format(
      "SELECT s.id, (SELECT COUNT(*) FROM observations WHERE session_id = s.id),"
      " EXISTS (SELECT 1 FROM observations WHERE session_id = s.id AND {})"
      " FROM sessions s WHERE s.ended_at < ?1 AND {}"
      " AND EXISTS (SELECT 1 FROM observations WHERE session_id = s.id)"
      " AND (s.ended_at, s.id) > (?3, COALESCE(?4, x''))"
      " AND (?5 IS NULL OR (s.workspace_id, s.project_id) = (?5, ?6))"
      " ORDER BY s.ended_at, s.id LIMIT ?2",
      observations::is_work, is_eligible());
  std::vector<Session> found;
  // An absent place or project becomes NULL, and a NULL ?5 switches the project filter off.
  const auto of = [](const auto& value, auto member) {
    return value ? std::optional((*value).*member) : std::nullopt;
  };
  for (const db::Row& row : db.query(statement, before, limit,
                                     after ? after->ended_at : std::numeric_limits<Micros>::min(),
                                     of(after, &Place::session), of(project, &Scope::workspace),
                                     of(project, &Scope::project)))
    found.push_back({{.id = row.get<Uuid>(0)}, row.get<std::int64_t>(1), row.get<bool>(2)});
  // Fills only the base part; the count and has_work from the query stay as they are.
  for (Session& session : found)
    static_cast<sessions::Session&>(session) = *sessions::find(db, session.id);
  return found;
}

// Check and write are one statement. A session listed with 12 observations that has 13 by now
// matches no row, and neither does one that already has a page.
bool link(db::Connection& db, const Session& session, const Uuid& page) {
  static const std::string statement = fmt::format(
      "UPDATE sessions AS s SET summary_page_id = ?1, ended_observation_count = ?2"
      " WHERE s.id = ?3 AND s.workspace_id = ?4 AND s.project_id = ?5 AND s.ended_at = ?6 AND {}"
      " AND (SELECT COUNT(*) FROM observations WHERE session_id = s.id) = ?2",
      is_eligible());
  return db.run(statement, page, session.observations, session.id, session.scope.workspace,
                session.scope.project, session.ended_at) > 0;
}

}  // namespace orvane::missing_summaries
