// What agents read from their hooks' standard output.
#pragma once

#include <string>
#include <string_view>

#include "core/agent_kind.h"
#include "core/hook_event.h"

namespace orvane::cli {

// Lets the agent go on. Empty for agents that want no answer at all.
std::string neutral_reply(AgentKind agent, HookEvent event);

// The same, with a text for the model to read. `event_name` is the agent's own, where it has told
// it.
std::string context_reply(AgentKind agent, HookEvent event, std::string_view context,
                          std::string_view event_name = {});

}  // namespace orvane::cli
