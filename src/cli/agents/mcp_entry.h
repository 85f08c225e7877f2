// What a client's settings say of orvane's MCP server.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "cli/agents/table.h"

namespace orvane::cli::agents {

struct McpWiring {
  std::string url;  // of the endpoint, with the dialect and the tools that it shall speak
  std::optional<std::string> token{};
  // Through `orvane mcp-bridge`, which finds the token by itself: none stands in the client's file.
  bool by_bridge = false;
  std::filesystem::path data_dir{};  // of the bridge; empty where it finds the right one
  std::string_view tool_profile{};  // see mcp/tools.h
  // From within a container: the client runs outside, where this program's path leads nowhere.
  bool has_plain_name = false;
};

// The entry by the client's row. In its texts stand for what the wiring says:
//   {url}               the endpoint
//   {headers}           {"Authorization": "Bearer <token>"}, left out without a token
//   {header_reference}  the same with the name of the variable that holds the token
//   {token_variable}    that name, left out without a token: clients give up where it is not set
//   {program} {bridge}  this program, and its arguments as a bridge without a session
//   {session_bridge}    the same for clients that tell their servers the session
//   {command}           both in one list
//   {token_env}         {"ORVANE_AUTH_TOKEN": <token>}, left out without one
//   {needed_env}        the same, but {} without a token
//   {header_env} {mcp_remote}  for clients that reach servers through that program only
json::Object mcp_entry(const Agent& client, const McpWiring& wiring);

// This program and its arguments, as the entry for a bridge starts it.
std::vector<std::string> bridge_command(const Agent& client, const McpWiring& wiring);

// Whether the client can reach the server in this way.
inline bool takes_bridge(const Agent& client) {
  return !client.mcp->bridge.empty();
}
inline bool takes_http(const Agent& client) {
  return !client.mcp->http.empty();
}

}  // namespace orvane::cli::agents
