// What no hook of an agent tells, but its records do: what people answer who refuse a tool or a plan, which is the very
// correction that counts, and which of their prompts they have taken back. See `before_unheard` and `node` in
// core/agents/records.h.
#pragma once

#include <filesystem>

#include "cli/hook/found_prompts.h"
#include "core/agent_kind.h"
#include "core/sanitize.h"

namespace orvane::cli {

// Since the last event. The payload of this one gets the times of what was taken back. Never fails.
[[nodiscard]] FoundPrompts find_unheard(json::Value& payload, AgentKind agent, const std::filesystem::path& data_dir,
                                        const Sanitizer& sanitizer);

}  // namespace orvane::cli
