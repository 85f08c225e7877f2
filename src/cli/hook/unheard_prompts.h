// Who refuses a tool, or a plan, says what to do in its place: the very corrections that count. No hook of Claude Code
// tells them, but its transcript does.
#pragma once

#include <filesystem>

#include "cli/hook/found_prompts.h"
#include "core/agent_kind.h"
#include "core/sanitize.h"

namespace orvane::cli {

// Those that were written down since the last event. Never fails.
[[nodiscard]] FoundPrompts find_unheard_prompts(const json::Value& payload, AgentKind agent,
                                                const std::filesystem::path& data_dir, const Sanitizer& sanitizer);

}  // namespace orvane::cli
