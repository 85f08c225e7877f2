/*
 * Looks for what Muse, Hermes and agentmemory have left in settings and rule files, and says what
 * is wrong with it. The find functions only read and return records, empty where there is no home
 * directory; the check functions turn these records into findings. Settings in TOML, YAML or JSON
 * all come through settings_at as one kind of value, null on failure, so that the searches treat a
 * broken file like an absent one. For agentmemory, the advice of each finding also goes back into
 * its trace.
 */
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
#include "cli/agents/mcp_document.h"
#include "cli/agents/own_entry.h"
#include "cli/agents/table.h"
#include "cli/checkout/checkout.h"
#include "cli/doctor/diagnosis.h"
#include "core/agents/agent.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using agents::Agent;
using agents::Place;

// 64 << 20 is 67,108,864 bytes. A larger file counts as none, which bounds the time and memory
// that one file can take.
constexpr std::uintmax_t longest_settings = 64 << 20;

// Null where there is none, or none that can be read: other checks tell of that.
json::Value settings_at(const fs::path& path) {
  try {
    // These calls throw on errors such as a folder that may not be entered; the catch below turns
    // that into null as well.
    if (!fs::is_regular_file(path) || fs::file_size(path) > longest_settings) return nullptr;
    const std::string text = files::read(path);
    if (path.extension() == ".toml") return toml::parse(text);
    if (path.extension() == ".yaml") return yaml::read(text);
    // Any other extension is taken for JSON, with comments allowed.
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
  // The blanks at both ends let whole words match at the start and end too: "orvane hook --agent
  // hermes" contains " --agent hermes " only once padded, and "--agent hermes2" still doesn't
  // match.
  const std::string words = fmt::format(" {} ", text::collapse_white_space(command));
  return words.find(" hook ") != words.npos && words.find(" --agent hermes ") != words.npos;
}

// As Hermes reads it, which takes more words for a yes than YAML.
bool is_switched_on(const json::Value& value) {
  // Besides strings, only true and the number 1 count as a yes; null, lists and other numbers are
  // a no.
  return value.is_string() ? text::is_truthy(value.get_string()) : value == true || value == 1;
}

// Lists the events that have a hook of ours, and of these the ones whose hook isn't approved.
// Without a readable configuration or hooks in it, both lists stay empty.
HermesProfile look_at_profile(const std::string& name, const fs::path& home) {
  HermesProfile profile{.profile = name, .home = home};
  const json::Value settings = settings_at(home / "config.yaml");
  const json::Value* accepts_all = json::find(settings, "hooks_auto_accept");
  profile.auto_accept = accepts_all && is_switched_on(*accepts_all);
  const json::Value* hooks = json::find(settings, "hooks");
  if (!hooks || !hooks->is_object()) return profile;

  // Approval holds for a pair: the same command approved for another event doesn't count. Where
  // the allowlist is missing or broken this stays empty, and without auto_accept all our hooks
  // count as not approved.
  std::set<std::pair<std::string, std::string>> approved;
  const json::Value allowed = settings_at(home / "shell-hooks-allowlist.json");
  if (const json::Value* approvals = json::find(allowed, "approvals");
      approvals && approvals->is_array())
    for (const json::Value& approval : approvals->get_array())
      approved.emplace(json::text_of(approval, "event"), json::text_of(approval, "command"));
  for (const auto& [event, entries] : hooks->get_object()) {
    if (!entries.is_array()) continue;
    // Kept per event, so that an event is listed once however many entries it has. With two
    // commands of ours, one approved and one not, it stands once in each list.
    bool is_ours = false, is_skipped = false;
    for (const json::Value& entry : entries.get_array()) {
      const std::string command(text::trim(json::text_of(entry, "command")));
      if (!is_hermes_hook(command)) continue;
      is_ours = true;
      is_skipped |= !profile.auto_accept && !approved.contains({std::string(event), command});
    }
    if (is_ours) profile.hook_events.emplace_back(event);
    if (is_skipped) profile.not_allowlisted.emplace_back(event);
  }
  return profile;
}

// --- agentmemory ---------------------------------------------------------------------------------

constexpr std::string_view package = "@agentmemory/";
constexpr std::string_view colliding_tool = "memory_consolidate";  // that both have

// Each value is searched as JSON text, so a list of arguments such as ["-y", "@agentmemory/x"]
// needs no walk of its own.
bool starts_agentmemory(const json::Value& entry) {
  return std::ranges::any_of(std::array{"command", "args", "url"}, [&](std::string_view name) {
    const json::Value* value = json::find(entry, name);
    return value && json::write(*value).find(package) != std::string::npos;
  });
}

// Walks nested objects at any depth, since clients keep their servers under different keys.
// `place` is the dotted path so far: the member "agentmemory" of "mcpServers" becomes
// "mcpServers.agentmemory". Lists aren't entered, and null settings end the walk at once.
void look_for_servers(const json::Value& settings, const std::string& place, const fs::path& file,
                      std::vector<AgentmemoryTrace>& found) {
  const json::Object* members = settings.if_object();
  if (!members) return;
  for (const auto& [name, value] : *members) {
    if (!value.is_object()) continue;
    const std::string here =
        place.empty() ? std::string(name) : fmt::format("{}.{}", place, std::string_view(name));
    // The name or the package is enough. A match isn't searched further, so a server isn't
    // reported again for something inside it.
    if (text::equal_ignoring_ascii_case(name, "agentmemory") || starts_agentmemory(value))
      found.push_back(
          {AgentmemoryTrace::Kind::mcp_server, file, here, {std::string(colliding_tool)}});
    else
      look_for_servers(value, here, file, found);
  }
}

// For all projects.
constexpr Place personal_rules[] = {{"CLAUDE.md", claude_code_home.folder, claude_code_home.variable},
                                    {"AGENTS.md", codex_home.folder, codex_home.variable},
                                    {"GEMINI.md", ".gemini"},
                                    {"QWEN.md", ".qwen"},
                                    {"AGENTS.md", ".factory"},
                                    {"copilot-instructions.md", ".copilot", "COPILOT_HOME"},
                                    {"AGENTS.md", ".config/opencode"}};

// Of a project, beside those that orvane itself knows.
constexpr std::string_view project_rules[] = {".windsurfrules", ".clinerules", ".rules",
                                              ".github/copilot-instructions.md"};
// Every text in them is a rule.
constexpr Place rule_folders[] = {{.file = ".clinerules", .root = Place::Root::checkout},
                                  {.file = ".kiro/steering", .root = Place::Root::checkout},
                                  {.file = ".continue/rules", .root = Place::Root::checkout},
                                  {.file = ".windsurf/rules", .root = Place::Root::checkout},
                                  {.file = ".kiro/steering"},
                                  {.file = ".continue/rules"},
                                  {.file = "Documents/Cline/Rules"}};
// Bounds the work for one folder, not for all of them together.
constexpr std::size_t most_rules = 256;

// Adds at most one trace for a file, reaching from the first line that matches to the last.
void look_for_rules(const fs::path& file, std::vector<AgentmemoryTrace>& found) {
  // Built once, from a list with one tool name per line. The names go into the pattern unescaped,
  // so they must be plain words. Trimming matters: a newline at the end would leave an empty
  // alternative, which matches at any word boundary and so on nearly every line. Tool names match
  // only in their own case, the other signs in any.
  static const RE2 sign(fmt::format(
      R"((?i:<!--.*agentmemory|@agentmemory/)|\b(?:{})\b)",
      fmt::join(text::split(text::trim(embedded::text("cli/doctor/agentmemory_tools.txt")), '\n'),
                "|")));
  // A file that can't be read counts as empty and leaves no trace.
  const std::string rules = files::read_trimmed(file).value_or("");
  const std::vector<std::string_view> lines = text::split(rules, '\n');
  std::size_t first = 0, last = 0;  // from 1
  for (std::size_t i = 0; i < lines.size(); ++i) {
    if (!RE2::PartialMatch(lines[i], sign)) continue;
    if (first == 0) first = i + 1;
    last = i + 1;
  }
  if (first == 0) return;
  AgentmemoryTrace trace{
      AgentmemoryTrace::Kind::rules_block, file,
      first == last ? fmt::format("line {}", first) : fmt::format("lines {}-{}", first, last)};
  trace.first_line = first;
  trace.last_line = last;
  // An underscore is a word character, so a longer name such as memory_consolidate_all doesn't
  // match.
  static const RE2 colliding(fmt::format(R"(\b{}\b)", colliding_tool));
  if (std::any_of(lines.begin() + std::ptrdiff_t(first) - 1, lines.begin() + std::ptrdiff_t(last),
                  [](std::string_view line) { return RE2::PartialMatch(line, colliding); }))
    trace.colliding_tools.emplace_back(colliding_tool);
  found.push_back(std::move(trace));
}

void look_for_rules_in(const fs::path& folder, std::vector<AgentmemoryTrace>& found) {
  std::error_code missing;
  // Sorted, because a directory is listed in no particular order and the traces should come out
  // the same each time.
  std::set<fs::path> files;
  // Where the folder is missing, or .clinerules is a plain file, the iterator starts at its end
  // and nothing is added. Folders inside aren't entered.
  for (const fs::directory_entry& entry : fs::directory_iterator(folder, missing)) {
    const std::string kind = entry.path().extension();
    if ((kind == ".md" || kind == ".mdc" || kind == ".txt") && entry.is_regular_file(missing))
      files.insert(entry.path());
    if (files.size() == most_rules) break;
  }
  for (const fs::path& file : files) look_for_rules(file, found);
}

}  // namespace

// --- What is here --------------------------------------------------------------------------------

const record::Table& MuseSettings::table() {
  using M = MuseSettings;
  // Built on the first call and kept for good, since callers get a reference.
  static const auto table = record::Table::of<M>(
      "MuseSettings", {
                          record::required<&M::settings>("settings"),
                          record::required<&M::hooks_wired>("hooks_wired"),
                          record::optional<&M::mcp_entry>("mcp_entry"),
                          record::required<&M::conflicting_server_maps>("conflicting_server_maps"),
                          record::required<&M::schema_version_missing>("schema_version_missing"),
                      });
  return table;
}

const record::Table& HermesProfile::table() {
  using H = HermesProfile;
  static const auto table = record::Table::of<H>(
      "HermesProfile", {
                           record::required<&H::profile>("profile"),
                           record::required<&H::home>("home"),
                           record::required<&H::hook_events>("hook_events"),
                           record::required<&H::not_allowlisted>("not_allowlisted"),
                           record::required<&H::auto_accept>("auto_accept"),
                       });
  return table;
}

// The argument's value isn't used; its type chooses the overload.
const record::Names& names_of(AgentmemoryTrace::Kind) {
  using enum AgentmemoryTrace::Kind;
  static const record::Names names("AgentmemoryTraceKind",
                                   {{mcp_server, "mcp_server"}, {rules_block, "rules_block"}});
  return names;
}

const record::Table& AgentmemoryTrace::table() {
  using T = AgentmemoryTrace;
  // The line numbers aren't in the table, as `location` already tells them for a block of rules.
  static const auto table = record::Table::of<T>(
      "AgentmemoryTrace", {
                              record::required<&T::kind>("kind"),
                              record::required<&T::path>("path"),
                              record::required<&T::location>("location"),
                              record::required<&T::colliding_tools>("colliding_tools"),
                              record::required<&T::fix>("fix"),
                          });
  return table;
}

// Nothing where there is no home, or the settings aren't an object that can be read.
std::optional<MuseSettings> find_muse(const ProcessEnv& env) {
  if (!env.home()) return std::nullopt;
  const Agent& muse = agent_named("muse");
  const fs::path file = agents::path_of(muse.hooks->file, env);
  const json::Value settings = settings_at(file);
  if (!settings.is_object()) return std::nullopt;
  const json::Value* maps[] = {json::find(settings, "mcpServers"),
                               json::find(settings, "mcp_servers")};
  // Two maps conflict by being there at all, even if one is empty or neither has our entry.
  MuseSettings found{.settings = file,
                     .hooks_wired = !agents::own_hook_commands(settings).empty(),
                     .conflicting_server_maps = maps[0] && maps[1],
                     .schema_version_missing = !json::find(settings, "schema_version")};
  // Where both maps have our entry, mcpServers is the one named; with neither, mcp_entry stays
  // empty.
  if (maps[0] && json::find(*maps[0], agents::usual_entry_name))
    found.mcp_entry = "mcpServers";
  else if (maps[1] && json::find(*maps[1], agents::usual_entry_name))
    found.mcp_entry = "mcp_servers";
  return found;
}

std::vector<HermesProfile> find_hermes(const ProcessEnv& env) {
  if (!env.home()) return {};
  fs::path home = agents::path_of(agent_named("hermes").hooks->file, env).parent_path();
  // The configured home may itself be a profile: from /h/.hermes/profiles/work this goes up two
  // folders to /h/.hermes, so that the default profile and its siblings are found too.
  if (home.parent_path().filename() == "profiles") home = home.parent_path().parent_path();
  std::error_code missing;
  if (!fs::is_directory(home, missing)) return {};
  std::vector<HermesProfile> profiles;
  // An entry without a readable config.yaml still counts as a profile, with no hook events.
  // Without a "profiles" folder the loop doesn't run.
  for (const fs::directory_entry& entry : fs::directory_iterator(home / "profiles", missing))
    profiles.push_back(look_at_profile(entry.path().filename(), entry.path()));
  std::ranges::sort(profiles, {}, &HermesProfile::profile);
  // Put in after sorting, so that the default profile comes first whatever the others are called.
  profiles.insert(profiles.begin(), look_at_profile("default", home));
  return profiles;
}

// Needs both a home and a working directory, as the places below lie in either. Servers come first
// in the result, then rules.
std::vector<AgentmemoryTrace> find_agentmemory(const ProcessEnv& env) {
  if (!env.home() || !working_directory(env)) return {};
  // A set, because several agents may share one file, and the checkout's files may be the personal
  // ones; each path is then read once.
  std::set<fs::path> settings;
  for (const Agent& client : agents::all())
    if (client.mcp && client.mcp->format != agents::McpServers::Format::printed)
      settings.insert(agents::path_of(client.mcp->file, env));
  for (const std::string_view file : {".mcp.json", ".cursor/mcp.json", ".gemini/settings.json"})
    settings.insert(agents::path_of({.file = file, .root = Place::Root::checkout}, env));
  std::vector<AgentmemoryTrace> found;
  for (const fs::path& file : settings) look_for_servers(settings_at(file), "", file, found);
  for (const Place& place : personal_rules) look_for_rules(agents::path_of(place, env), found);
  for (const std::string_view file : project_rules)
    look_for_rules(agents::path_of({.file = file, .root = Place::Root::checkout}, env), found);
  std::set<fs::path> folders;  // the checkout may be the home
  for (const Place& place : rule_folders) folders.insert(agents::path_of(place, env));
  for (const fs::path& folder : folders) look_for_rules_in(folder, found);
  // Instruction files among the assets are searched too, by their source.
  for (const agents::Asset& asset : agents::find_assets({}, env).assets)
    if (asset.kind == agents::AssetKind::instruction) look_for_rules(asset.source, found);
  return found;
}

// --- What is wrong with it -----------------------------------------------------------------------

void check_muse(const std::optional<MuseSettings>& muse, Findings& findings) {
  if (!muse) return;
  const fluent::Arguments arguments = {{"path", display_path(muse->settings)}};
  // The two troubles are independent, so the same settings can give both problems.
  if (muse->conflicting_server_maps) findings.problem("muse-two-maps", arguments);
  if (muse->schema_version_missing) findings.problem("muse-no-version", arguments);
}

void check_hermes(const std::vector<HermesProfile>& profiles, Findings& findings) {
  // One problem for each profile, naming all its events that wait for approval.
  for (const HermesProfile& profile : profiles) {
    if (profile.not_allowlisted.empty()) continue;
    // The blank belongs to the option, so the default profile gives "hermes --accept-hooks chat"
    // without a gap, and any other puts -p and its quoted name after "hermes".
    const std::string option =
        profile.profile == "default" ? "" : " -p " + text::shell_quoted(profile.profile);
    findings.problem("hermes-not-allowed",
                     {{"profile", profile.profile},
                      {"events", fmt::to_string(fmt::join(profile.not_allowlisted, ", "))},
                      {"command", fmt::format("hermes{} --accept-hooks chat", option)}});
  }
}

void check_agentmemory(std::vector<AgentmemoryTrace>& traces, Findings& findings) {
  for (AgentmemoryTrace& trace : traces) {
    const bool is_server = trace.kind == AgentmemoryTrace::Kind::mcp_server;
    // The advice is copied at once, since the reference from add lasts only until the next
    // finding. For a trace whose text is already known, add returns the earlier finding, so this
    // one gets its advice too.
    trace.fix =
        findings
            .add(Finding::Weight::hint, is_server ? "agentmemory-server" : "agentmemory-rules",
                 {{"path", display_path(trace.path)},
                  {"place", trace.location},
                  {"first", trace.first_line},
                  {"last", trace.last_line}})
            .advice;
  }
}

}  // namespace orvane::cli
