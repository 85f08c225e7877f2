// Whether we run in the sandbox of `orvane run --jail`, beside the agent.
#pragma once

#include <string_view>

#include "base/process_env.h"

namespace orvane::cli {

inline constexpr std::string_view sandbox_mark = "ORVANE_JAILED";
inline bool is_in_sandbox(const ProcessEnv& env) { return env.flag(sandbox_mark); }

}  // namespace orvane::cli
