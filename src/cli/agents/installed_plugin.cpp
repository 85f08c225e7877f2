/*
 * Reads the files that Claude Code and Codex keep for themselves and derives from them whether the
 * plugin is installed, in which version, and whether it is switched on. Each agent has its own
 * finder, which returns nothing when that agent's listing lacks the plugin; installed_plugins runs
 * both and gathers the results. A file that is missing or broken is turned into a null value on
 * reading, so a finder treats it like a file without the plugin.
 */
#include "cli/agents/installed_plugin.h"

#include <algorithm>
#include <filesystem>
#include <initializer_list>

#include "base/files.h"
#include "base/json.h"
#include "base/toml.h"
#include "cli/agents/table.h"
#include "core/agents/agent.h"

namespace orvane::cli::agents {
namespace {

namespace fs = std::filesystem;
using Parse = json::Value (*)(std::string_view text);

// Null when there is none that can be read.
json::Value document_at(const fs::path& path, Parse parse) {
  try {
    // An exception from the read or from the parser ends the same way as an absent file, as null.
    const auto text = files::read_if_exists(path);
    return text ? parse(*text) : nullptr;
  } catch (const std::exception&) {
    return nullptr;
  }
}

json::Value json_at(const fs::path& path) {
  return document_at(path, [](std::string_view text) { return json::parse(text); });
}

// The result refers into `value` or to a static null, so the caller has to keep the document in a
// local variable for as long as it uses the result. The walk stops at the first name that is
// absent.
const json::Value& member(const json::Value& value, std::initializer_list<std::string_view> path) {
  static const json::Value none;
  const json::Value* found = &value;
  for (const std::string_view name : path)
    if (!(found = json::find(*found, name))) return none;
  return *found;
}

// A version that is not text, such as the number 4, counts as unknown and is not converted.
std::optional<std::string> version_in(const json::Value& value) {
  const json::Value& version = member(value, {"version"});
  return version.is_string() ? std::optional<std::string>(version.get_string()) : std::nullopt;
}

// --- Claude Code ---------------------------------------------------------------------------------

std::optional<InstalledPlugin> of_claude_code(const ProcessEnv& env) {
  const auto document = [&](std::string_view file) {
    return json_at(path_of({file, claude_code_home.folder, claude_code_home.variable}, env));
  };
  const json::Value listed = document("plugins/installed_plugins.json");
  const json::Array* installs = member(listed, {"plugins", plugin_id}).if_array();
  // The fallback to front() below needs at least one element, so an empty list has to leave here.
  if (!installs || installs->empty()) return std::nullopt;
  // It may be installed for single projects besides.
  const auto for_user = std::ranges::find_if(*installs, [](const json::Value& install) {
    return json::text_of(install, "scope") == "user";
  });
  const json::Value& install = for_user == installs->end() ? installs->front() : *for_user;
  const json::Value settings = document("settings.json");
  return InstalledPlugin{.agent = AgentKind::claude_code,
                         .version = version_in(install),
                         .is_enabled = member(settings, {"enabledPlugins", plugin_id}) == true};
}

// --- Codex ---------------------------------------------------------------------------------------

// Codex keeps each version in a folder of its own, and the older ones for a while.
std::optional<std::string> newest_version(const fs::path& cache) {
  // Pairs compare by time first, so the folder changed last wins, not the highest number; the
  // version text only breaks a tie.
  std::pair<fs::file_time_type, std::string> newest = {fs::file_time_type::min(), ""};
  std::error_code unreadable;
  // With the error code, a cache folder that can't be opened gives an empty range instead of an
  // exception.
  for (const auto& entry : fs::directory_iterator(cache, unreadable)) {
    const auto version = version_in(json_at(entry.path() / ".codex-plugin/plugin.json"));
    const auto time = entry.last_write_time(unreadable);
    // A folder without a readable version takes no part, so it can't displace an older one that
    // has it.
    if (version) newest = std::max(newest, {time, *version});
  }
  return newest.second.empty() ? std::nullopt : std::optional(newest.second);
}

std::optional<InstalledPlugin> of_codex(const ProcessEnv& env) {
  const auto place = [&](std::string_view file) {
    return path_of({file, codex_home.folder, codex_home.variable}, env);
  };
  const json::Value settings = document_at(
      place("config.toml"), [](std::string_view text) { return json::Value(toml::parse(text)); });
  const json::Value& entry = member(settings, {"plugins", plugin_id});
  if (!entry.is_object()) return std::nullopt;
  const json::Value& enabled = member(entry, {"enabled"});
  return InstalledPlugin{.agent = AgentKind::codex,
                         .version = newest_version(place("plugins/cache/orvane/orvane")),
                         .is_enabled = !enabled.is_bool() || enabled.get_bool()};
}

}  // namespace

std::vector<InstalledPlugin> installed_plugins(const ProcessEnv& env) {
  std::vector<InstalledPlugin> plugins;
  for (const auto& find : {of_claude_code, of_codex})
    if (auto plugin = find(env)) plugins.push_back(std::move(*plugin));
  return plugins;
}

}  // namespace orvane::cli::agents
