// How Pi shows the memory's tools to its model, as the configuration wants it.
#pragma once

#include "base/json.h"
#include "core/settings.h"

namespace orvane::cli::agents {

// "exposure", "direct" (the tools that are always shown; null for all) and "overrides" (other texts
// for some). Throws a ConfigError when these can't be used.
json::Object pi_tools(const Config& config);

}  // namespace orvane::cli::agents
