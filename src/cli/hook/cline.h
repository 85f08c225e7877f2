// Cline reports its own reminders as the user's prompts, and mostly leaves out the real ones. They
// are in the file of the session as soon as the first tool is called.
#pragma once

#include <filesystem>

#include "base/process_env.h"
#include "cli/hook/found_prompts.h"
#include "core/hook_event.h"
#include "core/sanitize.h"

namespace orvane::cli {

// What the user has asked since the last event, if no event has told it. Never fails.
[[nodiscard]] FoundPrompts find_cline_prompts(const json::Value& payload, HookEvent event,
                                              const std::filesystem::path& data_dir,
                                              const ProcessEnv& env, const Sanitizer& sanitizer);

}  // namespace orvane::cli
