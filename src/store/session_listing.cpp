/*
 * Answers two questions about the sessions of one project, both within what the viewer may see:
 * which were active since a time, and which work was left open last. The first walks the
 * observations from the newest back and looks up each session once, while the second lets one
 * statement pick a single row. Both build the same handoff condition into their SQL, which relies
 * on ?1 and ?2 being the workspace and the project and on the sessions being named s.
 */
#include "store/session_listing.h"

#include <fmt/format.h>
#include <unordered_set>

namespace orvane::sessions {
namespace {

// A handoff of session `s` that was written at or after a time.
std::string handoff_since(std::string_view time) {
  // The time is pasted in as SQL, so it has to be a placeholder or a column and not a value. A
  // handoff written at exactly that time counts.
  return fmt::format(
      "EXISTS (SELECT 1 FROM handoffs h WHERE h.from_session_id = s.id AND h.workspace_id = ?1"
      " AND h.project_id = ?2 AND h.created_at >= {})",
      time);
}

}  // namespace

std::vector<Activity> recently_active(db::Connection& db, const Scope& project,
                                      const OwnerVisibility& viewer, Micros since,
                                      std::int64_t limit) {
  // Walks back from now and stops with the last session that is wanted. To group all observations
  // since then by their session takes a hundred times as long in a busy project.
  constexpr std::string_view newest_first =
      "SELECT session_id, created_at FROM observations INDEXED BY idx_observations_project_created"
      " WHERE workspace_id = ?1 AND project_id = ?2 AND created_at >= ?3"
      " AND kind NOT IN ('session-start', 'session-end') ORDER BY created_at DESC";
  // ?4 is the session's last activity, so both flags are judged against that moment: an end at or
  // after it counts, an earlier one does not. Without an end the comparison is NULL, which
  // COALESCE turns into 0.
  static const std::string details = fmt::format(
      "SELECT s.agent_kind, s.cwd, COALESCE(s.ended_at >= ?4, 0), {} FROM sessions s"
      " WHERE s.id = ?3 AND {}",
      handoff_since("?4"), visible_to_owner("s.actor_user", 5));
  std::vector<Activity> active;
  std::unordered_set<Uuid> seen;
  db::Rows observations = db.query(newest_first, project.workspace, project.project, since);
  // The limit is tested before the next row is fetched, so a limit of 0 gives an empty list
  // without reading.
  while (std::ssize(active) < limit && observations.next()) {
    const auto session = observations.row().get<Uuid>(0);
    // Rows come newest first, so the first one of a session carries its last time. Hidden sessions
    // are remembered too, which spares a second lookup.
    if (!seen.insert(session).second) continue;
    const auto last_at = observations.row().get<Micros>(1);
    db::Rows found = db.query(details, project.workspace, project.project, session, last_at,
                              viewer.sees_all, viewer.owner);
    // A session that the viewer may not see takes no place within the limit.
    if (!found.next()) continue;
    const db::Row& row = found.row();
    active.push_back({.session = session,
                      .agent = record::parse<AgentKind>(row.get<std::string_view>(0)),
                      .directory = row.get<std::optional<std::string>>(1),
                      .last_at = last_at,
                      .has_ended = row.get<bool>(2),
                      .is_handed_off = row.get<bool>(3)});
  }
  return active;
}

std::optional<Activity> latest_unfinished(db::Connection& db, const Scope& project,
                                          const OwnerVisibility& viewer,
                                          const std::optional<Uuid>& asking) {
  // active_at counts every observation, worked_at only prompts and tool uses. With a tool use at
  // 20, a stop at 21 and an end at 22, worked_at is 20 and the session is out; a prompt at 23
  // brings it back. A session without such work has NULL there and drops out. IS NOT lets an empty
  // ?5 exclude nobody, where <> would exclude everybody.
  static const std::string statement = fmt::format(
      "SELECT s.id, s.agent_kind, s.cwd, s.active_at FROM"
      " (SELECT *, (SELECT MAX(created_at) FROM observations WHERE session_id = sessions.id"
      "    AND workspace_id = ?1 AND project_id = ?2) AS active_at,"
      "   (SELECT MAX(created_at) FROM observations WHERE session_id = sessions.id"
      "    AND workspace_id = ?1 AND project_id = ?2"
      "    AND kind IN ('user-prompt', 'pre-tool-use', 'post-tool-use')) AS worked_at"
      "   FROM sessions WHERE workspace_id = ?1 AND project_id = ?2 AND id IS NOT ?5"
      "   AND (ended_at IS NULL OR EXISTS (SELECT 1 FROM observations"
      "     WHERE session_id = sessions.id AND created_at > ended_at))) s"
      " WHERE s.worked_at > COALESCE(s.ended_at, 0) AND {} AND NOT {}"
      " ORDER BY s.active_at DESC, s.started_at DESC, s.id DESC LIMIT 1",
      visible_to_owner("s.actor_user", 3), handoff_since("s.worked_at"));
  db::Rows rows = db.query(statement, project.workspace, project.project, viewer.sees_all,
                           viewer.owner, asking);
  if (!rows.next()) return std::nullopt;
  const db::Row& row = rows.row();
  // Both flags follow from the WHERE clause: the work is later than any end, and no handoff was
  // written since.
  return Activity{.session = row.get<Uuid>(0),
                  .agent = record::parse<AgentKind>(row.get<std::string_view>(1)),
                  .directory = row.get<std::optional<std::string>>(2),
                  .last_at = row.get<Micros>(3),
                  .has_ended = false,
                  .is_handed_off = false};
}

}  // namespace orvane::sessions
