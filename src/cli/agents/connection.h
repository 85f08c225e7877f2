// Which server an agent gets, and with which token.
#pragma once

#include <optional>
#include <string>

#include "cli/agents/table.h"
#include "cli/line/invocation.h"
#include "cli/server/credentials.h"

namespace orvane::cli::agents {

struct Connection {
  std::string url;  // of the server, without the path of an endpoint
  Credential credential{};  // for this very server

  std::optional<std::string> token() const {
    return credential ? std::optional(credential.token) : std::nullopt;
  }
  // In a file of this machine, where hooks and `orvane mcp-bridge` find it by themselves.
  bool is_token_kept() const { return credential.is_kept(); }
};

// What the options say; else what the configuration says; where that says nothing either, the
// server that the agent already uses, by its MCP servers or else by `installed`, the URL that its
// hooks name. Throws ConfigError when the option is no URL: an agent would take it, and remember nothing.
Connection connection_for(const Agent& agent, const std::optional<std::string>& server_url,
                          const std::optional<std::string>& token, const Invocation& invocation,
                          const std::optional<std::string>& installed = {});

}  // namespace orvane::cli::agents
