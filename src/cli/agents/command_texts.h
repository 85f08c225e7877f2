// Agents fill commands in: of "/fix" their hooks and records have the text of a file, as if its user had typed that. Whoever
// made the checkout may have written it.
#pragma once

#include <filesystem>
#include <string_view>

#include "base/process_env.h"
#include "core/agent_kind.h"

namespace orvane::cli::agents {

// Whether a sentence of the prompt stands in a command of the checkout around the directory, or in one of the agent's own.
// Also where there are more of them than anybody would read.
bool may_be_command(AgentKind agent, std::string_view prompt, const std::filesystem::path& directory, const ProcessEnv& env);

}  // namespace orvane::cli::agents
