#include "cli/doctor/leftovers.h"

#include <algorithm>
#include <filesystem>
#include <fmt/format.h>
#include <fmt/ranges.h>
#include <re2/re2.h>
#include <set>

#include "base/embedded.h"
#include "base/files.h"
#include "base/jsonc.h"
#include "base/terminal.h"
#include "base/text.h"
#include "base/toml.h"
#include "base/yaml.h"
#include "cli/agents/assets.h"
#include "cli/agents/table.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using agents::Agent;
using agents::Place;

constexpr std::uintmax_t longest_settings = 64 << 20;

// Null where there is none, or none that can be read: other checks tell of that.
json::Value settings_at(const fs::path& path) {
  try {
    if (!fs::is_regular_file(path) || fs::file_size(path) > longest_settings) return nullptr;
    const std::string text = files::read(path);
    if (path.extension() == ".toml") return toml::parse(text);
    if (path.extension() == ".yaml") return yaml::read(text);
    return jsonc::Document(text).value();
  } catch (const std::exception&) {
    return nullptr;
  }
}

const Agent& agent_named(std::string_view name) {
  return agents::agent_of(record::parse<agents::HookAgent>(name));
}

// --- Hermes --------------------------------------------------------------------------------------

bool is_hermes_hook(std::string_view command) {
  const std::string words = fmt::format(" {} ", text::collapse_white_space(command));
  return words.find(" hook ") != words.npos && words.find(" --agent hermes ") != words.npos;
}

// Hermes runs the hooks that its user has approved, by event and command.
std::vector<std::string> unapproved_events(const fs::path& profile) {
  const json::Value settings = settings_at(profile / "config.yaml");
  const json::Value* accepts_all = json::find(settings, "hooks_auto_accept");
  const json::Value* hooks = json::find(settings, "hooks");
  std::vector<std::string> events;
  if ((accepts_all && *accepts_all == true) || !hooks || !hooks->is_object()) return events;

  std::set<std::pair<std::string, std::string>> approved;
  const json::Value allowed = settings_at(profile / "shell-hooks-allowlist.json");
  if (const json::Value* approvals = json::find(allowed, "approvals");
      approvals && approvals->is_array())
    for (const json::Value& approval : approvals->get_array())
      approved.emplace(json::text_of(approval, "event"), json::text_of(approval, "command"));
  for (const auto& [event, entries] : hooks->get_object()) {
    const bool is_skipped =
        entries.is_array() &&
        std::ranges::any_of(entries.get_array(), [&](const json::Value& entry) {
          const std::string command(text::trim(json::text_of(entry, "command")));
          return is_hermes_hook(command) && !approved.contains({std::string(event), command});
        });
    if (is_skipped) events.emplace_back(event);
  }
  return events;
}

// --- agentmemory ---------------------------------------------------------------------------------

constexpr std::string_view package = "@agentmemory/";

bool starts_agentmemory(const json::Value& entry) {
  return std::ranges::any_of(std::array{"command", "args", "url"}, [&](std::string_view name) {
    const json::Value* value = json::find(entry, name);
    return value && json::write(*value).find(package) != std::string::npos;
  });
}

void look_for_servers(const json::Value& settings, const std::string& place, const fs::path& file,
                      Findings& findings) {
  const json::Object* members = settings.if_object();
  if (!members) return;
  for (const auto& [name, value] : *members) {
    if (!value.is_object()) continue;
    const std::string here =
        place.empty() ? std::string(name) : fmt::format("{}.{}", place, std::string_view(name));
    if (text::equal_ignoring_ascii_case(name, "agentmemory") || starts_agentmemory(value))
      findings.hint("agentmemory-server", {{"path", display_path(file)}, {"place", here}});
    else
      look_for_servers(value, here, file, findings);
  }
}

// For all projects.
constexpr Place personal_rules[] = {{"CLAUDE.md", ".claude", "CLAUDE_CONFIG_DIR"},
                                    {"AGENTS.md", ".codex", "CODEX_HOME"},
                                    {"GEMINI.md", ".gemini"},
                                    {"QWEN.md", ".qwen"},
                                    {"AGENTS.md", ".factory"},
                                    {"copilot-instructions.md", ".copilot", "COPILOT_HOME"},
                                    {"AGENTS.md", ".config/opencode"}};

void look_for_rules(const fs::path& file, Findings& findings) {
  static const RE2 sign(fmt::format(
      R"((?i:<!--.*agentmemory|@agentmemory/)|\b(?:{})\b)",
      fmt::join(text::split(text::trim(embedded::text("cli/doctor/agentmemory_tools.txt")), '\n'),
                "|")));
  const std::string rules = files::read_trimmed(file).value_or("");
  std::int64_t number = 0, first = 0, last = 0;
  for (const std::string_view line : text::split(rules, '\n')) {
    ++number;
    if (!RE2::PartialMatch(line, sign)) continue;
    if (first == 0) first = number;
    last = number;
  }
  if (first > 0)
    findings.hint("agentmemory-rules",
                  {{"path", display_path(file)}, {"first", first}, {"last", last}});
}

}  // namespace

void check_muse(Findings& findings, const ProcessEnv& env) {
  const fs::path file = agents::path_of(agent_named("muse").hooks->file, env);
  const json::Value settings = settings_at(file);
  if (!settings.is_object()) return;
  const fluent::Arguments arguments = {{"path", display_path(file)}};
  if (json::find(settings, "mcpServers") && json::find(settings, "mcp_servers"))
    findings.problem("muse-two-maps", arguments);
  if (!json::find(settings, "schema_version")) findings.problem("muse-no-version", arguments);
}

void check_hermes(Findings& findings, const ProcessEnv& env) {
  fs::path home = agents::path_of(agent_named("hermes").hooks->file, env).parent_path();
  if (home.parent_path().filename() == "profiles") home = home.parent_path().parent_path();
  std::vector<std::pair<std::string, fs::path>> profiles = {{"default", home}};
  std::error_code missing;
  for (const fs::directory_entry& entry : fs::directory_iterator(home / "profiles", missing))
    profiles.emplace_back(entry.path().filename(), entry.path());
  for (const auto& [name, folder] : profiles) {
    const std::vector<std::string> events = unapproved_events(folder);
    if (events.empty()) continue;
    const std::string option = name == "default" ? "" : " -p " + text::shell_quoted(name);
    findings.problem("hermes-not-allowed",
                     {{"profile", name},
                      {"events", fmt::to_string(fmt::join(events, ", "))},
                      {"command", fmt::format("hermes{} --accept-hooks chat", option)}});
  }
}

void check_agentmemory(Findings& findings, const ProcessEnv& env) {
  std::set<fs::path> settings;
  for (const Agent& client : agents::all())
    if (client.mcp && client.mcp->format != agents::McpServers::Format::printed)
      settings.insert(agents::path_of(client.mcp->file, env));
  for (const std::string_view file : {".mcp.json", ".cursor/mcp.json", ".gemini/settings.json"})
    settings.insert(agents::path_of({.file = file, .root = Place::Root::checkout}, env));
  for (const fs::path& file : settings) look_for_servers(settings_at(file), "", file, findings);
  for (const Place& place : personal_rules) look_for_rules(agents::path_of(place, env), findings);
  for (const agents::Asset& asset : agents::find_assets({}, env).assets)
    if (asset.kind == agents::AssetKind::instruction) look_for_rules(asset.source, findings);
}

}  // namespace orvane::cli
