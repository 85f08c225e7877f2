// What a tool has put out, as its agent reports it.
#pragma once

#include <string>

#include "base/json.h"
#include "core/agent_kind.h"

namespace orvane::hooks {

// Empty where there is none, or none to be read.
std::string tool_output(AgentKind agent, const json::Value& payload);

}  // namespace orvane::hooks
