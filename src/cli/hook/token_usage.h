// Adds to the payload of an event what the agent has used of language models since the last one. Only
// the agent's own transcript tells that, and the server may run elsewhere.
#pragma once

#include <filesystem>
#include <string_view>

#include "base/json.h"
#include "base/process_env.h"
#include "cli/hook/cursor_file.h"
#include "core/agent_kind.h"
#include "core/hook_event.h"

namespace orvane::cli {

struct TokenSource {
  AgentKind agent;
  HookEvent event;
  std::string_view session;  // the agent's own id
  std::string_view server;   // to which the event goes: another one has heard of nothing yet
  const std::filesystem::path& data_dir;
  const ProcessEnv& env;
};

// Never fails: an event without it is still worth having.
[[nodiscard]] PendingCursors add_token_usage(json::Value& payload, const TokenSource& source);

}  // namespace orvane::cli
