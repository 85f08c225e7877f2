// GET /admin/sessions/by-agent
#pragma once

#include <string>
#include <vector>

#include "admin/operation.h"
#include "store/sessions/listing.h"

namespace orvane::admin {

struct AgentSessionsQuery {
  std::string workspace;
  std::string project;

  static const record::Table& table();
};

// How many sessions of each agent the project has, whoever's they are.
struct AgentSessions {
  std::vector<sessions::AgentCount> by_agent;  // by name

  static const record::Table& table();
};

AgentSessions agent_sessions(const AgentSessionsQuery& query, const Context& context);

}  // namespace orvane::admin
