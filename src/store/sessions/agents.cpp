/*
 * Reads the distinct pairs of project and agent from the sessions that the viewer may see, and
 * gathers them into one list for each project.
 */
#include "store/sessions/agents.h"

namespace orvane::sessions {

std::map<std::string, std::vector<AgentKind>> agents_by_project(db::Connection& db, const OwnerVisibility& viewer) {
  std::map<std::string, std::vector<AgentKind>> agents;
  // The rows' order becomes the order within each list, as nothing sorts them afterwards.
  static const std::string sql = "SELECT DISTINCT project_id, agent_kind FROM sessions WHERE " +
                                 visible_to_owner("actor_user", 1) + " ORDER BY project_id, agent_kind";
  for (const db::Row& row : db.query(sql, viewer.sees_all, viewer.owner))
    agents[row.get<Uuid>(0).text()].push_back(parse_agent_kind(row.get<std::string_view>(1)));
  return agents;
}

}  // namespace orvane::sessions
