#pragma once

#include "cli/line/invocation.h"
#include "cli/run/harnesses.h"

namespace orvane::cli {

// Connects an agent that has never been, once: whoever takes that out again is not asked a second time. The agent starts
// whether it works or not.
void connect_at_first_launch(const Harness& harness, const Invocation& invocation);

}  // namespace orvane::cli
