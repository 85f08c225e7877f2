#include "cli/agents/traces.h"

#include <algorithm>
#include <re2/re2.h>

#include "base/error.h"
#include "base/files.h"
#include "base/marked_block.h"
#include "base/settings_file.h"
#include "base/terminal.h"
#include "base/text.h"
#include "cli/agents/assets.h"
#include "cli/agents/codex_trust.h"
#include "cli/agents/grok_rule.h"
#include "cli/agents/hook_document.h"
#include "cli/agents/hook_files.h"
#include "cli/agents/mcp_document.h"
#include "cli/agents/mcp_entry.h"
#include "cli/agents/omp_profile.h"
#include "cli/agents/status_line.h"
#include "cli/agents/table.h"
#include "cli/checkout/checkout.h"
#include "core/agents/agent.h"
#include "core/routing.h"

namespace orvane::cli::agents {
namespace {

namespace fs = std::filesystem;
using Way = Trace::Way;

using routing::block_markers;

constexpr std::string_view openclaw_manifests[] = {"package.json", "openclaw.plugin.json"};

// Rules for all projects. `install-instructions --target` may have been told to write there.
constexpr Place global_rules[] = {
    {"CLAUDE.md", claude_code_home.folder, claude_code_home.variable},
    {"AGENTS.md", codex_home.folder, codex_home.variable},
    {".gemini/GEMINI.md", "", "GEMINI_CLI_HOME"},
    {"AGENTS.md", ".config/opencode"},
    {"QWEN.md", ".qwen"},
};

bool is_openclaw_manifest(const std::string& text) {
  const json::Value manifest = json::parse_or_null(text);
  return json::text_of(manifest, "name") == "@orvane/openclaw-plugin" ||
         json::text_of(manifest, "id") == "orvane";
}

// --- Ways out ------------------------------------------------------------------------------------

WithoutEntries without(const std::string& old, std::string text, std::string_view name) {
  const bool is_changed = text != old;
  return {std::move(text),
          is_changed ? std::vector{std::string(name)} : std::vector<std::string>()};
}

// Of a file that is ours as a whole.
Way whole_file(std::string name, std::function<bool(const std::string& text)> is_ours) {
  return {.out = [name = std::move(name), is_ours = std::move(is_ours)](const std::string& text) {
    return without(text, is_ours(text) ? "" : text, name);
  }};
}

Way hooks_of(const Agent& agent, const fs::path& path, const ProcessEnv& env) {
  return {
      .out = [&agent, path](const std::string& text) { return without_hooks(text, agent, path); },
      .in =
          [&agent, path, &env](const std::string& text) {
            return with_hooks(text, agent, path, hook_entries(agent, {}, env));
          }};
}

Way servers_of(const Agent& client, const TraceChoice& choice) {
  return {.out =
              [&client, choice](const std::string& text) {
                return without_entries(text, client,
                                       [&](std::string_view name, const json::Value& entry) {
                                         return choice.takes(name, entry);
                                       });
              },
          .in =
              [&client, choice](const std::string& text) {
                const McpWiring wiring{.url = choice.mcp_urls.front(),
                                       .by_bridge = !takes_http(client)};
                const std::string name = choice.entry_name.value_or(std::string(usual_entry_name));
                return with_entry(text, client, name, mcp_entry(client, wiring));
              }};
}

Way status_line(const ProcessEnv& env) {
  return {.out =
              [](const std::string& text) {
                return without(text, without_status_line(text), "statusLine");
              },
          .in = [&env](const std::string& text) { return with_status_line(text, {}, env); }};
}

Way instructions() {
  return {
      .out =
          [](const std::string& text) {
            return without(text, without_marked_block(text, block_markers), "instruction block");
          },
      .in =
          [](const std::string& text) { return with_marked_block(text, "orvane", block_markers); }};
}

// --- Looking for files ---------------------------------------------------------------------------

// The place, and the one that it was before its user has moved the agent.
std::vector<fs::path> paths_of(const Place& place, const TraceChoice& choice,
                               const ProcessEnv& env) {
  std::vector<fs::path> paths;
  const auto add = [&](const Place& wanted, const ProcessEnv& agents_env) {
    fs::path path = files::normalize(path_of(wanted, agents_env, choice.data_dir));
    if (std::ranges::find(paths, path) == paths.end()) paths.push_back(std::move(path));
  };
  if (place.root == Place::Root::omp) {
    add(place, choice.omp_profile ? with_omp_profile(env, *choice.omp_profile) : env);
    add(place, with_omp_profile(env, "default"));
    return paths;
  }
  add(place, env);
  Place usual = place;
  usual.variable = "";
  add(usual, env);
  return paths;
}

// Where an agent looks for the same file in a project: ".codex/config.toml". `--config-file` may
// have put something there.
std::optional<fs::path> place_in_project(const Place& place, const ProcessEnv& env) {
  const auto directory = working_directory(env);
  if (place.root != Place::Root::home || !directory) return std::nullopt;
  const fs::path path = files::normalize(*directory / place.folder / place.file);
  const bool is_hidden = path.lexically_relative(*directory).native().starts_with('.');
  return is_hidden && directory != env.home() ? std::optional(path) : std::nullopt;
}

class Search {
 public:
  Search(const TraceChoice& choice, const ProcessEnv& env) : choice_(choice), env_(env) {}

  Traces run() {
    // Hooks first, wanted or not: they tell which servers people had.
    for (const Agent& agent : all())
      if (agent.hooks) look_for_hooks(agent);
    for (const Agent& agent : all())
      if (agent.mcp && choice_.takes(Concern::mcp)) look_for_servers(agent);
    if (choice_.takes(Concern::instructions) || choice_.takes(Concern::skills)) look_for_texts();
    return std::move(traces_);
  }

 private:
  void look_for_hooks(const Agent& agent) {
    for (const fs::path& place : paths_of(agent.hooks->file, choice_, env_))
      look_for_hooks(agent, place);
    if (const auto place = place_in_project(agent.hooks->file, env_);
        place && has_hook_document(agent))
      look_for_hooks(agent, *place, project_backups());
    if (agent.hooks->local_file)
      look_for_hooks(agent, path_of(*agent.hooks->local_file, env_), project_backups());
    if (agent.kind == AgentKind::antigravity_cli)
      look(Concern::hooks, path_of(status_line_file, env_), status_line(env_));
  }

  void look_for_hooks(const Agent& agent, const fs::path& place, const fs::path& backups = {}) {
    const std::string name(agent.product);
    switch (agent.hooks->form) {
      case HookForm::printed:
        if (agent.hooks->file.root != Place::Root::data) look_by_hand(Concern::hooks, place);
        return;
      case HookForm::plugin:
        look(Concern::hooks, place, whole_file(name + " plugin", is_own_file));
        if (agent.kind == AgentKind::openclaw)
          for (const std::string_view manifest : openclaw_manifests)
            look(Concern::hooks, place.parent_path() / manifest,
                 whole_file(name + " plugin", is_openclaw_manifest));
        return;
      case HookForm::scripts:
        for (const fs::path& path : hook_paths(agent, place))
          look(Concern::hooks, path, whole_file(name + " hook file", is_own_file));
        return;
      default:
        for (const fs::path& path : hook_paths(agent, place))
          look(Concern::hooks, path, hooks_of(agent, path, env_), backups);
    }
    if (agent.kind == AgentKind::codex) look_for_trust(place);
    const auto home = agent.kind == AgentKind::grok ? grok_home_of_hooks(place) : std::nullopt;
    if (home)
      look(Concern::hooks, grok_rule_path(*home),
           whole_file("managed Grok first-turn handoff rule", is_own_grok_rule));
  }

  void look_for_trust(const fs::path& hooks_file) {
    const std::string hooks = text_of(hooks_file);
    if (!may_speak_of_us(hooks)) return;
    look(Concern::hooks, hooks_file.parent_path() / "config.toml",
         {.out = [keys = codex_trust_keys(hooks_file, hooks)](const std::string& text) {
           return without_codex_trust(text, keys);
         }});
  }

  void look_for_servers(const Agent& client) {
    for (const fs::path& path : paths_of(client.mcp->file, choice_, env_)) {
      if (client.mcp->format == McpServers::Format::printed)
        look_by_hand(Concern::mcp, path);
      else
        look(Concern::mcp, path, servers_of(client, choice_));
    }
    const auto place = place_in_project(client.mcp->file, env_);
    if (place && client.mcp->format != McpServers::Format::printed)
      look(Concern::mcp, *place, servers_of(client, choice_), project_backups());
  }

  // Beside a file in a checkout they would be committed.
  fs::path project_backups() const { return choice_.data_dir / "backups/hooks"; }

  // Wherever agents read rules and skills.
  void look_for_texts() {
    FoundAssets found = find_assets({}, env_);
    for (const fs::path& link : found.links)
      found.assets.push_back({.kind = AssetKind::instruction, .source = link});
    for (const Place& place : global_rules)
      found.assets.push_back({.kind = AssetKind::instruction, .source = path_of(place, env_)});
    const auto is_own_skill = [](const std::string& text) {
      return text.find(routing::skill_marker) != text.npos;
    };
    for (const Asset& asset : found.assets) {
      if (asset.kind == AssetKind::instruction)
        look(Concern::instructions, asset.source, instructions());
      else if (asset.source.filename() == "SKILL.md")
        look(Concern::skills, asset.source, whole_file("managed Agent Skill", is_own_skill));
    }
  }

  void look(Concern concern, const fs::path& path, Way way, const fs::path& backups = {}) {
    if (choice_.file && !files::is_within(path, *choice_.file)) return;
    const std::string text = text_of(path);
    if (!may_speak_of_us(text)) return;
    const WithoutEntries rest =
        in_context("reading " + display_path(path), [&] { return way.out(text); });
    if (rest.removed.empty()) return;
    const bool is_local = !backups.empty();  // a checkout has no say in what is ours elsewhere
    if (concern == Concern::hooks && !is_local) learn_servers(text);
    if (!choice_.takes(concern)) return;
    const auto file = files::file_at(path);
    for (Trace& known : traces_.files)
      if (files::file_at(known.path) == file) return known.ways.push_back(std::move(way));
    traces_.files.push_back({path, backups, {std::move(way)}});
  }

  void look_by_hand(Concern concern, const fs::path& path) {
    const bool is_known = std::ranges::find(traces_.by_hand, path) != traces_.by_hand.end();
    if (choice_.takes(concern) && !is_known && text_of(path).find("orvane") != std::string::npos)
      traces_.by_hand.push_back(path);
  }

  // An entry that leads where our hooks do is ours.
  void learn_servers(const std::string& settings) {
    static const RE2 option(R"((?:--server-url|ORVANE_HOOK_URL)["', =]+(https?://[^\s"'\\]+))");
    const std::string text = text::replace_all(settings, "\\/", "/");
    re2::StringPiece rest = text;
    for (std::string url; !choice_.is_exact && RE2::FindAndConsume(&rest, option, &url);)
      choice_.mcp_urls.push_back(url + "/mcp");
  }

  // Whatever is wrong with the settings of others need not stop us.
  bool may_speak_of_us(const std::string& text) const {
    return text::ascii_lower(text).find("orvane") != text.npos ||
           text.find("[hooks.state.") != text.npos ||  // of Codex
           text.find(lasting_program_path()) != text.npos ||
           std::ranges::any_of(choice_.mcp_urls,
                               [&](const std::string& url) { return text.find(url) != text.npos; });
  }

  // Empty when there is none, or none that its user can read: we have written no such file.
  static std::string text_of(const fs::path& path) {
    std::error_code unreadable;
    try {
      return fs::is_regular_file(path, unreadable) ? files::read(path) : "";
    } catch (const std::system_error&) {
      return "";
    }
  }

  TraceChoice choice_;
  const ProcessEnv& env_;
  Traces traces_;
};

}  // namespace

const record::Names& names_of(Concern) {
  using enum Concern;
  static const record::Names names(
      "Concern",
      {{hooks, "hooks"}, {mcp, "mcp"}, {instructions, "instructions"}, {skills, "skills"}});
  return names;
}

bool TraceChoice::takes(std::string_view name, const json::Value& entry) const {
  if (entry_name && name != *entry_name) return false;
  return (!is_exact && is_own_bridge(entry)) ||
         std::ranges::any_of(mcp_urls,
                             [&](const std::string& url) { return is_own_server(entry, url); });
}

Trace::Rest Trace::rest(const std::string& present) const {
  const auto without_ours = [&](std::string text) {
    Rest result;
    for (const Way& way : ways) {
      WithoutEntries rest = way.out(text);
      text = std::move(rest.text);
      result.removed.insert(result.removed.end(), rest.removed.begin(), rest.removed.end());
    }
    result.text = std::move(text);
    return result;
  };
  Rest now = without_ours(present);
  if (now.removed.empty()) return now;

  enum class Copy { unlike, as_before, as_ours };
  const auto compare = [&](std::string text) {
    try {
      const Rest rest = without_ours(text);
      if (!rest.removed.empty()) return rest.text == now.text ? Copy::as_ours : Copy::unlike;
      // Whether installing and uninstalling makes of it what there is now.
      for (const Way& way : ways)
        if (way.in) text = way.in(text);
      return without_ours(text).text == now.text ? Copy::as_before : Copy::unlike;
    } catch (const std::exception&) {
      return Copy::unlike;
    }
  };
  std::vector<fs::path> ours;
  for (const fs::path& backup : backups_of(path, backups)) {
    const Copy copy = compare(files::read(backup));
    if (copy == Copy::as_ours) ours.push_back(backup);
    if (copy != Copy::as_before) continue;
    now.text = files::read(backup);
    return now;
  }
  const bool is_link = fs::is_symlink(fs::symlink_status(path));
  if (!is_link && compare("") == Copy::as_before) {
    now.text = std::nullopt;
    now.copies = std::move(ours);
  }
  return now;
}

Traces find_traces(const TraceChoice& choice, const ProcessEnv& env) {
  return Search(choice, env).run();
}

}  // namespace orvane::cli::agents
