// Does what a plan says, through the commands that do each part alone.
#pragma once

#include "cli/line/invocation.h"
#include "cli/setup/plan.h"

namespace orvane::cli {

// Tells what it does. One part that fails stops no other. Returns the exit status.
int carry_out(const SetupPlan& plan, bool has_absolute_paths, const Invocation& invocation);

}  // namespace orvane::cli
