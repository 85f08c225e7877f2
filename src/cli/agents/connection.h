// Which server an agent gets, and with which token.
#pragma once

#include <optional>
#include <string>

#include "cli/agents/table.h"
#include "cli/line/invocation.h"

namespace orvane::cli::agents {

struct Connection {
  std::string url;  // of the server, without the path of an endpoint
  std::optional<std::string>
      token;                   // that this very server gave out, or that somebody names for it
  bool is_own_server = false;  // the one that this machine's configuration names
  bool is_token_kept = false;  // in a file of this machine, where `orvane mcp-bridge` finds it too
};

// What the options say; else what the configuration says; where that says nothing either, the
// server that the agent already uses, by its MCP servers or else by `installed`, the URL that its
// hooks name. A token never goes to another server than its own. Throws ConfigError when the option is
// no URL: an agent would take it, and remember nothing.
Connection connection_for(const Agent& agent, const std::optional<std::string>& server_url,
                          const std::optional<std::string>& token, const Invocation& invocation,
                          const std::optional<std::string>& installed = {});

}  // namespace orvane::cli::agents
