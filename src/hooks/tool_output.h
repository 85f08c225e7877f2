// What a tool has put out, as its agent reports it.
#pragma once

#include <string>

#include "base/json.h"
#include "core/agent_kind.h"

namespace orvane::hooks {

// Empty where there is none, or none to be read. Without a secret that the tool was to print: later, nothing beside it
// would say that it is one.
std::string tool_output(AgentKind agent, const json::Value& payload);

}  // namespace orvane::hooks
