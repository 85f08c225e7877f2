// Antigravity's hooks tell neither what the user asked nor what the agent answered. Both are in the
// transcript of the conversation, on the machine where the hook runs.
#pragma once

#include <filesystem>

#include "base/json.h"
#include "cli/hook/found_prompts.h"
#include "core/agents/antigravity_files.h"
#include "core/hook_event.h"
#include "core/sanitize.h"

namespace orvane::cli {

// What was written since the last event. Completes the payload of this one: with the agent's answer at
// the end of its turn, as `last_assistant_message`, and with what a tool has put out. Never fails.
[[nodiscard]] FoundPrompts read_antigravity(json::Value& payload, HookEvent event,
                                               const AntigravityFiles& files,
                                               const std::filesystem::path& data_dir,
                                               const Sanitizer& sanitizer);

}  // namespace orvane::cli
