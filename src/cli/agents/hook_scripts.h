// Hooks for machines without this program, whose server runs in a container or elsewhere: scripts
// that report events with curl. `orvane setup-agent` leaves them in a folder of the agent's
// machine:
//
//   _lib.sh                  what they share, and what they can't do
//   auth-header.SERVER       the token of that server, for its owner alone
//   codex/session-start.sh   one line for each event
#pragma once

#include <filesystem>
#include <string>

#include "cli/agents/table.h"

namespace orvane::cli::agents {

// Writes the scripts of an agent, or copies those in `source`, a folder of the same kind, unless it
// is empty. Returns how many there are for events.
std::size_t write_hook_scripts(const Agent& agent, const std::filesystem::path& folder,
                               const std::filesystem::path& source = {});

// Where the agent's scripts lie in such a folder. Throws ConfigError where one is missing: hooks
// without scripts capture nothing, and nobody would notice.
std::filesystem::path find_hook_scripts(const Agent& agent, const std::filesystem::path& folder);

// Each server's token has a file of its own: agents that share the scripts may have different servers.
std::filesystem::path script_token_path(const std::filesystem::path& folder, std::string_view server_url);
void write_script_token(const std::filesystem::path& folder, std::string_view server_url,
                        std::string_view token);

}  // namespace orvane::cli::agents
