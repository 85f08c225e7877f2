// A session that was cut off: its agent will never say that it ended. The server asks the hook of the
// next one to do so, in what it tells that session when it starts: only where the agent runs can be
// counted what the session has used of language models.
#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "core/agent_kind.h"

namespace orvane::cli {

struct InterruptedSession {
  std::string id;
  AgentKind agent;
  std::filesystem::path directory;
};

// Takes the server's request out of its answer, which the agent is going to read.
std::optional<InterruptedSession> take_interrupted_session(std::string& answer);

}  // namespace orvane::cli
