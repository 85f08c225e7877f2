// `orvane mcp-bridge`: an agent that speaks MCP over standard input and output reaches the running
// server through it.
#pragma once

#include <optional>
#include <string>

#include "base/url.h"
#include "cli/line/command.h"
#include "core/settings.h"

namespace orvane::cli {

Command mcp_bridge_command();

// What the bridge shows to the server. The agents' own key, where one is stored, comes before this
// machine's root token, which no other server gets to see.
std::optional<std::string> bridge_token(const Config& config, const Url& server);

}  // namespace orvane::cli
