// Which entries in the settings of agents are ours: written by `orvane install-hooks` and
// `install-mcp`, or by hand as docs/agents.md shows. Whoever adds, replaces, counts or removes
// entries asks here.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"

namespace orvane::cli::agents {

// A command line of this program, whatever it is called, that reports an event to orvane.
bool is_own_hook_command(std::string_view command);
// A handler: a command, perhaps with its arguments beside it, perhaps as its "action".
bool is_own_hook(const json::Value& handler);
// Those of our commands that stand anywhere in the settings.
std::vector<std::string> own_hook_commands(const json::Value& settings);

// Other commands there that speak of orvane: perhaps scripts that call it.
std::vector<std::string> foreign_commands(const json::Value& settings);

// Whether `install-hooks` has made the whole file: a script, or a plug-in. Its first lines say so.
bool is_own_file(std::string_view text);

// Whether an MCP entry starts this program, as `orvane mcp-bridge`.
bool is_own_bridge(const json::Value& entry);
// The server that an MCP entry leads to, whichever way: by its URL, through `orvane mcp-bridge`, or
// through mcp-remote. A bridge that names none has an empty text. Nothing for entries of other
// programs.
std::optional<std::string> server_of_entry(const json::Value& entry);
// The token that the entry itself holds.
std::optional<std::string> token_of_entry(const json::Value& entry);
// Whether the entry leads to this server, whatever dialect or tools its URL asks for. A bridge
// without a URL leads to the server that is configured, and so to ours.
bool is_own_server(const json::Value& entry, std::string_view mcp_url);

// A text without entries of ours.
struct WithoutEntries {
  std::string text;
  std::vector<std::string> removed;  // names
};
// Takes what only held our entries out of a JSON or TOML document, with all that only held this.
template <class Document>
void remove_empty(Document& document, std::vector<std::string> place) {
  for (; !place.empty(); place.pop_back()) {
    const json::Value* rest = document.find(place);
    if (!rest || !rest->is_object() || !rest->get_object().empty()) return;
    document.remove(place);
  }
}

}  // namespace orvane::cli::agents
