// Some agents' hooks do not tell what the user asked. It stands in what the agent writes down, on
// the machine where the hook runs.
#pragma once

#include <string>
#include <vector>

#include "base/json.h"
#include "cli/hook/cursor_file.h"

namespace orvane::cli {

// An event of its own, `user-prompt`, which comes before the one that the hook was called for.
struct FoundPrompt {
  std::string ingest_key;  // the same whenever the prompt is read again
  json::Value payload;
};

struct FoundPrompts {
  std::vector<FoundPrompt> prompts{};
  PendingCursors cursors{};
};

}  // namespace orvane::cli
