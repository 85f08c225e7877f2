#pragma once

#include "cli/harness/harnesses.h"
#include "cli/line/invocation.h"

namespace orvane::cli {

// Whether the agent has orvane's hooks.
bool is_connected(const agents::Agent& settings, const ProcessEnv& env);

// Gives an agent that has none orvane's hooks and tools, once with each version of orvane and for each place where it
// keeps its settings; `settings` says which those are. The agent starts whether it works or not.
void connect_at_first_launch(const Harness& harness, const agents::Agent& settings, const Invocation& invocation);

}  // namespace orvane::cli
