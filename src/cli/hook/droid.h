// Droid's hooks tell what the user types into its own screen. What `droid exec` is asked stands
// only in the transcript of the session.
#pragma once

#include <filesystem>

#include "cli/hook/found_prompts.h"
#include "core/hook_event.h"
#include "core/sanitize.h"

namespace orvane::cli {

// What the user has asked since the last event, if no event tells it. Never fails.
[[nodiscard]] FoundPrompts find_droid_prompts(const json::Value& payload, HookEvent event,
                                              const std::filesystem::path& data_dir,
                                              const Sanitizer& sanitizer);

}  // namespace orvane::cli
