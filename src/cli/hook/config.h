#pragma once

#include "cli/line/invocation.h"

namespace orvane::cli {

// The configuration for what runs in an agent's background. Where it is broken, only the server's
// address and what was asked for on the command line count: other commands tell of that, here it
// would cost events.
Config config_for_hooks(const Invocation& invocation);

}  // namespace orvane::cli
