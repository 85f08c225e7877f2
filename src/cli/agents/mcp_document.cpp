/*
 * Adds, finds and removes a server entry in the text of a client's settings, through a TOML or a
 * JSON document as the client's format asks. with_entry and without_entries take text and return
 * text; writing the file is left to the caller. installed_entry reads the client's file and reuses
 * the removal walk with a callback that collects matches but refuses every removal, so both look
 * in the same places. server_maps names these places: two for OpenCode and Muse, one for the
 * others.
 */
#include "cli/agents/mcp_document.h"

#include <algorithm>

#include "base/jsonc.h"
#include "base/settings_file.h"
#include "base/terminal.h"
#include "base/text.h"
#include "base/toml.h"
#include "base/toml_document.h"
#include "cli/agents/agent_settings.h"
#include "cli/agents/own_entry.h"
#include "cli/settings/config.h"
#include "mcp/tools.h"

namespace orvane::cli::agents {
namespace {

namespace fs = std::filesystem;
using Path = std::vector<std::string>;

// "a.b" becomes {"a", "b"}. Entry names are therefore appended with operator/, which keeps a dot
// within a name.
Path path_of(std::string_view names) {
  Path path;
  for (const std::string_view name : text::split(names, '.')) path.emplace_back(name);
  return path;
}

Path operator/(Path path, std::string_view name) {
  path.emplace_back(name);
  return path;
}

// Where the client looks for servers. OpenCode starts those of both its major versions.
std::vector<Path> server_maps(const Agent& client) {
  // The second map lies inside the first, so a walk over `mcp` also meets `servers` as if it were
  // an entry.
  if (client.kind == AgentKind::open_code) return {{"mcp"}, {"mcp", "servers"}};
  if (client.kind == AgentKind::muse) return {{"mcpServers"}, {"mcp_servers"}};
  return {path_of(client.mcp->at)};
}

// Muse has two names for its servers, and reads none where both are used.
void fit_to_muse(jsonc::Document& document, Path& servers, json::Object& entry) {
  const bool has_old_name = document.find({"mcp_servers"});
  if (has_old_name && document.find({"mcpServers"})) {
    throw ConfigError(
        "this Muse settings file has both `mcpServers` and `mcp_servers`, and Muse ignores every "
        "MCP server when both are present. Move the servers into one of the two maps and re-run "
        "this command.");
  }
  if (!document.find({"schema_version"})) document.set({"schema_version"}, 1);
  if (!has_old_name) return;
  // The entry has to join the map that is already there: adding `mcpServers` beside it would
  // create the very pair refused above.
  servers = {"mcp_servers"};
  entry["transport"] = entry["type"];
  entry.erase("type");
}

// Codex asks before it calls a tool that can take something away, unless its user has said
// otherwise.
json::Object codex_tools(const json::Value* old_entry) {
  // Starting from the tools already in the file keeps the user's choices, because the entry is
  // later replaced as a whole.
  json::Object tools;
  if (old_entry)
    if (const json::Value* present = json::find(*old_entry, "tools");
        present && present->is_object())
      tools = present->get_object();
  for (const mcp::Tool& known : mcp::all_tools()) {
    if (!known.destroys()) continue;
    // The lookup adds a null for a tool not yet listed, and the next line turns that into a table.
    // An `approval_mode = "approve"` that is already present stays as it is.
    json::Value& tool = tools[known.name()];
    if (!tool.is_object()) tool = json::Object();
    if (!tool.get_object().contains("approval_mode")) tool.get_object()["approval_mode"] = "prompt";
  }
  return tools;
}

std::string with_toml_entry(const std::string& settings, const Agent& client, std::string_view name,
                            json::Object entry) {
  toml::Document document(settings);
  const Path place = path_of(client.mcp->at) / name;
  const json::Value* old = document.find(place);
  // The tools have to be merged before the comparison: an installed Codex entry contains them, so
  // without them a repeated install would look like a change.
  if (client.kind == AgentKind::codex) entry["tools"] = codex_tools(old);
  // An equal entry returns the input itself, so its layout and comments stay untouched.
  if (old && *old == json::Value(entry)) return settings;
  document.set(place, entry);
  return document.text();
}

// An entry with any other member has its user's own settings.
bool has_opencode_form(const json::Value& entry) {
  // Only the names of members are checked, and an empty object passes, so with_json_entry asks
  // server_of_entry as well before it treats an entry as ours.
  constexpr std::string_view ours[] = {"type", "url", "command", "enabled", "oauth", "headers"};
  const json::Object* members = entry.if_object();
  return members && std::ranges::all_of(*members, [&](const auto& member) {
           return std::ranges::count(ours, std::string_view(member.key())) > 0;
         });
}

std::string with_json_entry(const std::string& settings, const Agent& client, std::string_view name,
                            json::Object entry) {
  jsonc::Document document(settings);
  Path servers = path_of(client.mcp->at);
  if (client.kind == AgentKind::muse) fit_to_muse(document, servers, entry);
  if (client.kind == AgentKind::open_code) {
    // Both places are checked before anything is written. If `mcp` is the selected map, an entry
    // of ours in `mcp.servers` is removed so that the server does not start twice, while a user's
    // entry there stays. A user's entry in the selected map ends the call with an exception, and
    // the caller's text is unchanged.
    for (const Path& map : server_maps(client)) {
      const json::Value* present = document.find(map / name);
      if (!present) continue;
      const bool is_ours = has_opencode_form(*present) && server_of_entry(*present);
      if (map != servers) {
        if (is_ours) document.remove(map / name);
      } else if (!is_ours) {
        throw ConfigError(
            "refusing to replace user-owned OpenCode MCP entry '{}' in the selected major-version "
            "location",
            name);
      }
    }
  }
  document.set(servers / name, entry);
  return document.text();
}

// One body serves both document types, which only need the same find, remove and text. The result
// starts out as the given text, so a call that removes nothing returns it exactly.
template <class Document>
WithoutEntries without_entries_of(const std::string& settings, const Agent& client,
                                  const IsOurs& is_ours) {
  Document document(settings);
  WithoutEntries result{.text = settings};
  for (const Path& map : server_maps(client)) {
    const json::Value* present = document.find(map);
    if (!present || !present->is_object()) continue;
    // The loop walks a copy because remove changes the document that `present` points into.
    const json::Object servers = present->get_object();
    for (const auto& [name, entry] : servers)
      if (is_ours(name, entry) && document.remove(map / name)) result.removed.emplace_back(name);
    // The condition covers the maps visited so far, not just this one: after a removal from the
    // first map, the second is also handed to remove_empty.
    if (!result.removed.empty()) remove_empty(document, map);
  }
  if (!result.removed.empty()) result.text = document.text();
  return result;
}

}  // namespace

// True only when both maps hold the name. A single entry, in whichever map, is not enough.
bool has_other_entry(const std::string& settings, const Agent& client, std::string_view name) {
  if (client.kind != AgentKind::open_code) return false;
  const jsonc::Document document(settings);
  return std::ranges::all_of(server_maps(client),
                             [&](const Path& map) { return document.find(map / name); });
}

std::string with_entry(const std::string& settings, const Agent& client, std::string_view name,
                       const json::Object& entry) {
  // The place only tells the format.
  settings_of(client, client.mcp->file.file, settings);  // refuses what the client would not read
  return client.mcp->format == McpServers::Format::toml
             ? with_toml_entry(settings, client, name, entry)
             : with_json_entry(settings, client, name, entry);
}

WithoutEntries without_entries(const std::string& settings, const Agent& client,
                               const IsOurs& is_ours) {
  return client.mcp->format == McpServers::Format::toml
             ? without_entries_of<toml::Document>(settings, client, is_ours)
             : without_entries_of<jsonc::Document>(settings, client, is_ours);
}

std::optional<json::Value> installed_entry(const Agent& client, const ProcessEnv& env,
                                           std::string_view name) {
  // A repository has no say in where its users' work goes.
  if (!client.mcp || client.mcp->format == McpServers::Format::printed || client.mcp->is_published)
    return std::nullopt;
  const fs::path file = agents::path_of(client.mcp->file, env);
  std::vector<json::Value> present;
  // Returning false keeps without_entries from removing anything. Matches are copied because the
  // walk's own copy of the map is gone once it returns.
  const auto look = [&](std::string_view found, const json::Value& entry) {
    if (found == name && server_of_entry(entry)) present.push_back(entry);
    return false;
  };
  try {
    without_entries(read_settings_file(file), client, look);
  } catch (const std::exception&) {  // whoever writes the file will say what is wrong with it
  }
  if (present.empty()) return std::nullopt;
  // Comparing first and last is enough: there are at most two maps, and a name occurs once in
  // each. With a single match both are the same element.
  if (server_of_entry(present.front()) != server_of_entry(present.back()))
    throw ConfigError(
        "conflicting generated {} MCP entries exist in {}; pass explicit --server-url and "
        "--auth-token before installing",
        client.product, display_path(file));
  return present.front();
}

}  // namespace orvane::cli::agents
