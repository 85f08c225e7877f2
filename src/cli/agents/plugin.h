// Plug-ins for the agents that load code. They hand each event to `orvane hook`, as the hooks of
// all other agents do. Their templates stand in plugins/.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>

#include "cli/agents/hook_command.h"
#include "cli/agents/table.h"
#include "cli/line/invocation.h"

namespace orvane::cli::agents {

// The code. Only Pi's depends on the configuration: it brings the tools along.
std::string plugin_text(const Agent& agent, const HookWiring& wiring, const Config& config);

// Whether `install-hooks` has written the text for this agent.
bool is_own_plugin(const Agent& agent, std::string_view text);

// `install-hooks` for such an agent: prints the plug-in, or puts it where the agent loads it.
// Returns the exit status.
int install_plugin(const Agent& agent, const std::filesystem::path& file, const HookWiring& wiring,
                   bool is_applied, const Invocation& invocation);

}  // namespace orvane::cli::agents
