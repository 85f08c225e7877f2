// Which agents have worked where.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "base/sqlite.h"
#include "core/agent_kind.h"
#include "store/people/ownership.h"

namespace orvane::sessions {

// By the project's id, in the order of their names, as far as the viewer may see their sessions.
std::map<std::string, std::vector<AgentKind>> agents_by_project(db::Connection& db, const OwnerVisibility& viewer);

}  // namespace orvane::sessions
