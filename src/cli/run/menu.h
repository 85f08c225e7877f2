#pragma once

#include "cli/run/launch.h"

namespace orvane::cli {

// Starts an agent and, when somebody has talked with it on a terminal, offers to go on with the next one in its
// workstream. Returns the last one's status.
int launch_and_ask(Launch launch, bool offers_next, const Invocation& invocation);
// Starts one agent in another directory, as if its user had gone there first.
int go_and_launch(Launch launch, const Invocation& invocation);

}  // namespace orvane::cli
