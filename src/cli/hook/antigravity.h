// Antigravity's hooks tell neither what the user asked nor what the agent answered. Both are in the
// transcript of the conversation, on the machine where the hook runs.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "base/json.h"
#include "cli/hook/cursor_file.h"
#include "core/agents/antigravity_files.h"
#include "core/hook_event.h"
#include "core/sanitize.h"

namespace orvane::cli {

// An event of its own, `user-prompt`, which comes before the one that the hook was called for.
struct AntigravityPrompt {
  std::string ingest_key;  // the same whenever the prompt is read again
  json::Value payload;
};

struct AntigravityNews {
  std::vector<AntigravityPrompt> prompts{};
  PendingCursors cursors{};
};

// What was written since the last event. Completes the payload of this one: with the agent's answer at
// the end of its turn, as `last_assistant_message`, and with what a tool has put out. Never fails.
[[nodiscard]] AntigravityNews read_antigravity(json::Value& payload, HookEvent event,
                                               const AntigravityFiles& files,
                                               const std::filesystem::path& data_dir,
                                               const Sanitizer& sanitizer);

}  // namespace orvane::cli
