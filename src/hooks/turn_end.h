// How an agent's turn ended, and what it said last.
//
// Answers may hold secrets and are long, so they are kept only if both sides say so: the hook that
// runs beside the agent takes an excerpt along, and the server keeps it. As the agent wrote it, an
// answer goes nowhere.
#pragma once

#include <cstddef>
#include <string>

#include "base/json.h"
#include "core/agent_kind.h"
#include "core/hook_event.h"
#include "core/sanitize.h"

namespace orvane::hooks {

struct TurnEnd {
  bool is_normal = true;  // else it was interrupted, or failed
  std::string reason{};   // why not, if the agent says so
};
TurnEnd turn_end(AgentKind agent, const json::Value& payload);

// Returns whether there was one.
bool remove_answer(json::Value& payload);

// For hooks: puts an excerpt in the answer's place. Returns whether there is one.
bool excerpt_answer(json::Value& payload, AgentKind agent, HookEvent event,
                    const Sanitizer& sanitizer);

// For the server: the excerpt, which leaves the payload.
std::string take_answer(json::Value& payload, AgentKind agent, HookEvent event);

}  // namespace orvane::hooks
