// Whether we run in the sandbox of `orvane run --jail`, beside the agent.
#pragma once

#include <string_view>

#include "base/process_env.h"

namespace orvane::cli {

// Says who has started it: as others know that process, and not as it looks from inside.
inline constexpr std::string_view sandbox_mark = "ORVANE_JAILED";
inline bool is_in_sandbox(const ProcessEnv& env) { return env.text(sandbox_mark).has_value(); }

}  // namespace orvane::cli
