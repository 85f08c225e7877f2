// Our entry among the MCP servers in a client's settings, JSON or TOML.
#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "base/process_env.h"
#include "cli/agents/own_entry.h"
#include "cli/agents/table.h"

namespace orvane::cli::agents {

constexpr std::string_view usual_entry_name = "orvane";

// Whether OpenCode would start a server of that name twice: its other major version has a place of
// its own, where an entry of the user's stays.
bool has_other_entry(const std::string& settings, const Agent& client, std::string_view name);

// The text with this entry under the name. Throws where a user's own entry stands there, or where
// the client could not read the result.
std::string with_entry(const std::string& settings, const Agent& client, std::string_view name,
                       const json::Object& entry);

using IsOurs = std::function<bool(std::string_view name, const json::Value& entry)>;
WithoutEntries without_entries(const std::string& settings, const Agent& client,
                               const IsOurs& is_ours);

// The client's entry under this name, as long as it is ours; see server_of_entry. Throws
// ConfigError where two of them lead to different servers.
std::optional<json::Value> installed_entry(const Agent& client, const ProcessEnv& env,
                                           std::string_view name = usual_entry_name);

}  // namespace orvane::cli::agents
