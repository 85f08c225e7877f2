// What is known of an agent stands in its own file: claude_code.cpp, codex.cpp. All others still have rows in traits.cpp,
// cli/transcripts and cli/agents, and get a file when their records are read anew.
#pragma once

#include <filesystem>
#include <string_view>

#include "base/process_env.h"
#include "core/agents/records.h"
#include "core/agents/traits.h"

namespace orvane {

// The folder below its user's home in which an agent keeps all that is its own.
struct AgentHome {
  std::string_view folder;
  std::string_view variable;  // of the environment: names another one in its place

  std::filesystem::path path(const ProcessEnv& env) const {
    return env.path(variable).value_or(env.home().value_or("") / folder);
  }
};
inline constexpr AgentHome claude_code_home{".claude", "CLAUDE_CONFIG_DIR"};
inline constexpr AgentHome codex_home{".codex", "CODEX_HOME"};

struct Agent {
  AgentTraits traits;
  transcripts::Form records;
};
extern const Agent claude_code_agent;
extern const Agent codex_agent;

}  // namespace orvane
