// What an agent did in a project, at a glance.
#pragma once

#include "store/projects/scope.h"
#include "store/sessions/usage_listing.h"

namespace orvane::web {

json::Object agent_card(const usage::AgentUsage& agent, const ResolvedScope& project);

}  // namespace orvane::web
