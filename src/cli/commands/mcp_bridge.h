// `orvane mcp-bridge`: an agent that speaks MCP over standard input and output reaches the running
// server through it.
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command mcp_bridge_command();

}  // namespace orvane::cli
