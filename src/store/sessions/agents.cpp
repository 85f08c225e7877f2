#include "store/sessions/agents.h"

namespace orvane::sessions {

std::map<std::string, std::vector<AgentKind>> agents_by_project(db::Connection& db) {
  std::map<std::string, std::vector<AgentKind>> agents;
  for (const db::Row& row :
       db.query("SELECT DISTINCT project_id, agent_kind FROM sessions ORDER BY project_id, agent_kind"))
    agents[row.get<Uuid>(0).text()].push_back(parse_agent_kind(row.get<std::string_view>(1)));
  return agents;
}

}  // namespace orvane::sessions
