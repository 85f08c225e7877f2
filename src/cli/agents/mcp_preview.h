// What `orvane install-mcp` prints: where the entry goes in the client's settings, and the entry.
// No token shows in it.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>

#include "cli/agents/mcp_entry.h"
#include "cli/agents/table.h"

namespace orvane::cli::agents {

// `server_url` is the server without its endpoint.
std::string mcp_preview(const Agent& client, const std::filesystem::path& file,
                        std::string_view name, McpWiring wiring, std::string_view server_url);

// Why orvane changes no settings of this client, and what helps instead.
std::string refusal_to_write(const Agent& client, const McpWiring& wiring,
                             std::string_view server_url);

// What the user has to do for a client that takes the token from its environment; else empty.
std::string token_note(const Agent& client);

}  // namespace orvane::cli::agents
