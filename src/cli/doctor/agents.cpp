#include "cli/doctor/agents.h"

#include <algorithm>
#include <filesystem>
#include <fmt/format.h>
#include <map>
#include <re2/re2.h>

#include "base/error.h"
#include "base/jsonc.h"
#include "base/settings_file.h"
#include "base/terminal.h"
#include "base/text.h"
#include "base/toml.h"
#include "cli/agents/hook_command.h"
#include "cli/agents/hook_document.h"
#include "cli/agents/hook_files.h"
#include "cli/agents/installed_plugin.h"
#include "cli/agents/mcp_document.h"
#include "cli/agents/own_entry.h"
#include "cli/agents/presence.h"
#include "cli/config.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using agents::Agent;

json::Value parsed(const fs::path& file, const std::string& settings) {
  if (file.extension() == ".toml") return toml::parse(settings);
  return jsonc::Document(settings).value();
}

// What a command in an agent's hooks says, in the words of a shell.
struct HookCommand {
  std::string program;
  std::string event;
  std::string server;
};

HookCommand read_command(const std::string& command, const ProcessEnv& env) {
  static const RE2 program(R"(^(?:"([^"]*)\"|'([^']*)'|(\S+)))");
  static const RE2 event(R"(--event[ =]'?([\w-]+))");
  static const RE2 server(
      R"((?:--server-url[ =]|const SERVER = |ORVANE_HOOK_URL=)['"]?(https?://[^\s'"\\]+))");
  HookCommand said;
  std::string quoted, single, plain;
  if (!agents::is_own_file(command) &&
      RE2::PartialMatch(command, program, &quoted, &single, &plain))
    said.program =
        text::replace_all(quoted + single + plain, "$HOME", env.home().value_or("/").native());
  RE2::PartialMatch(command, event, &said.event);
  RE2::PartialMatch(command, server, &said.server);
  return said;
}

bool is_there(const std::string& program, const ProcessEnv& env) {
  if (program.empty() || program.find('=') != program.npos) return true;  // "NAME=value program"
  std::error_code unknown;
  return program.find('/') == program.npos ? agents::find_program(program, env).has_value()
                                           : fs::exists(program, unknown);
}

class AgentCheck {
 public:
  AgentCheck(const Agent& agent, Servers& servers, Findings& findings, const Invocation& invocation)
      : agent_(agent),
        servers_(servers),
        findings_(findings),
        invocation_(invocation),
        configured_(build_server_target(invocation.config.server_url, "", true,
                                        invocation.config.base_path)) {}

  // Returns whether the agent reports to orvane, or would.
  bool run(const agents::FoundAgent* found, const agents::InstalledPlugin* plugin) {
    const bool has_plugin = plugin && plugin->is_enabled;
    const bool is_readable = read_hooks();
    if (has_plugin && !hooks_.empty())
      problem("hooks-beside-plugin", {{"path", display_path(place_)},
                                      {"command", plugin->agent == AgentKind::codex
                                                      ? "codex plugin remove orvane@orvane"
                                                      : "claude plugin uninstall orvane@orvane"}});
    if (has_plugin && plugin->version && *plugin->version != ORVANE_VERSION)
      hint("plugin-version",
           {{"version", *plugin->version},
            {"own", ORVANE_VERSION},
            {"command",
             plugin->agent == AgentKind::codex
                 ? "codex plugin marketplace upgrade orvane && codex plugin add orvane@orvane"
                 : "claude plugin marketplace update orvane && claude plugin update "
                   "orvane@orvane"}});
    if (hooks_.empty()) {
      if (!has_plugin && found && is_readable) hint("not-connected");
      return has_plugin;
    }
    check_programs();
    check_events();
    check_servers();
    if (!has_plugin) check_tools();
    return true;
  }

 private:
  fluent::Arguments with_agent(const fluent::Arguments& arguments) const {
    fluent::Arguments all = {{"agent", agent_.name}, {"product", agent_.product}};
    all.insert(all.end(), arguments.begin(), arguments.end());
    return all;
  }
  void problem(std::string_view name, const fluent::Arguments& arguments = {}) {
    findings_.add(Finding::Weight::problem, name, with_agent(arguments), agent_.name);
  }
  void hint(std::string_view name, const fluent::Arguments& arguments = {}) {
    findings_.add(Finding::Weight::hint, name, with_agent(arguments), agent_.name);
  }

  // Returns false where something can't be read.
  bool read_hooks() {
    place_ = agents::path_of(agent_.hooks->file, invocation_.env, invocation_.config.data_dir);
    std::vector<fs::path> files = agents::hook_paths(agent_, place_);
    if (agent_.hooks->local_file)
      for (const fs::path& path :
           agents::hook_paths(agent_, agents::path_of(*agent_.hooks->local_file, invocation_.env)))
        if (std::ranges::find(files, path) == files.end()) files.push_back(path);
    bool are_readable = true;
    for (const fs::path& path : files) are_readable &= read_hooks_in(path);
    return are_readable;
  }

  bool read_hooks_in(const fs::path& path) {
    std::string settings;
    try {
      settings = read_settings_file(path);
      if (settings.empty()) return true;
      if (agents::has_hook_document(agent_)) check_switches(path, parsed(path, settings), settings);
    } catch (const std::exception& error) {
      say_unreadable(path, error);
      return false;
    }
    for (const std::string& command : agents::installed_commands(agent_, settings))
      hooks_.emplace_back(path, read_command(command, invocation_.env));
    return true;
  }

  void say_unreadable(const fs::path& path, const std::exception& error) {
    const fluent::Arguments arguments = {{"path", display_path(path)}, {"reason", describe(error)}};
    for (const fs::path& backup : backups_of(path)) {
      try {
        parsed(path, read_settings_file(backup));
      } catch (const std::exception&) {
        continue;
      }
      fluent::Arguments all = arguments;
      all.push_back({"command", fmt::format("cp {} {}", text::shell_quoted(backup.native()),
                                            text::shell_quoted(path.native()))});
      return problem("settings-broken-with-backup", all);
    }
    problem("settings-broken", arguments);
  }

  void check_switches(const fs::path& path, const json::Value& settings, const std::string& text) {
    if (agents::installed_commands(agent_, text).empty()) return;
    for (const std::string_view name : {"disableAllHooks", "allowManagedHooksOnly"})
      if (const json::Value* value = json::find(settings, name); value && *value == true)
        return problem("hooks-off", {{"path", display_path(path)}, {"setting", name}});
    if (agents::are_hooks_off(agent_, text))
      problem("hooks-off", {{"path", display_path(path)}, {"setting", "enabled"}});
  }

  void check_programs() {
    for (const auto& [path, hook] : hooks_)
      if (!is_there(hook.program, invocation_.env))
        return problem("hooks-without-program",
                       {{"path", display_path(path)}, {"program", display_path(hook.program)}});
  }

  // Agents run every hook that they find, in whichever file. Several of their events may be one to
  // us.
  void check_events() {
    std::map<std::string, int> expected;
    for (const std::string_view event : text::split(agent_.hooks->events, ' '))
      ++expected[std::string(agents::event_word(event))];
    std::map<std::pair<std::string, fs::path>, int> present;
    for (const auto& [path, hook] : hooks_) {
      if (hook.event.empty()) continue;
      if (++present[{hook.event, path}] > std::max(expected[hook.event], 1))
        return problem("hooks-twice", {{"path", display_path(path)}});
      const fs::path& first = hooks_.front().first;
      if (path.parent_path() != first.parent_path() && present.contains({hook.event, first}))
        return problem("hooks-in-two-files",
                       {{"path", display_path(first)}, {"other", display_path(path)}});
    }
  }

  void check_servers() {
    for (const auto& [path, hook] : hooks_)
      if (is_lost(hook.server))
        return problem(is_this_machine(hook.server) ? "hooks-elsewhere" : "hooks-away",
                       {{"url", hook.server}, {"own", own_url()}});
  }

  void check_tools() {
    if (!agent_.mcp || agent_.mcp->format == agents::McpServers::Format::printed) return;
    const fs::path file = agents::path_of(agent_.mcp->file, invocation_.env);
    std::optional<json::Value> entry;
    try {
      if (const std::string settings = read_settings_file(file); !settings.empty())
        parsed(file, settings);
      entry = agents::installed_entry(agent_, invocation_.env);
    } catch (const std::exception& error) {
      return say_unreadable(file, error);
    }
    if (!entry) return hint("no-tools");
    const std::string program(json::text_of(*entry, "command"));
    if (agents::is_own_bridge(*entry) && !is_there(program, invocation_.env))
      return problem("tools-without-program", {{"program", display_path(program)}});
    std::string url = agents::server_of_entry(*entry).value_or("");
    url = url.substr(0, url.find('?'));
    if (url.ends_with("/mcp")) url.resize(url.size() - 4);
    if (is_lost(url))
      problem(is_this_machine(url) ? "tools-elsewhere" : "tools-away",
              {{"url", url}, {"own", own_url()}});
  }

  std::string own_url() const { return configured_.origin + configured_.base_path; }

  // Whether a server that is not the configured one is none at all.
  bool is_lost(const std::string& url) {
    return !url.empty() && url != own_url() && !servers_.state(url).answers &&
           servers_.state(own_url()).answers;
  }

  const Agent& agent_;
  Servers& servers_;
  Findings& findings_;
  const Invocation& invocation_;
  const ServerTarget configured_;
  fs::path place_;
  std::vector<std::pair<fs::path, HookCommand>> hooks_;
};

// For settings that their user alone writes.
bool speaks_of_us(const Agent& agent, const Invocation& invocation) {
  try {
    const std::string settings = read_settings_file(
        agents::path_of(agent.hooks->file, invocation.env, invocation.config.data_dir));
    return settings.find("--agent " + std::string(agent.name)) != settings.npos;
  } catch (const std::exception&) {
    return false;
  }
}

}  // namespace

void check_agents(Servers& servers, Diagnosis& diagnosis, Findings& findings,
                  const Invocation& invocation) {
  const std::vector<agents::FoundAgent> found = agents::find_agents(invocation.env);
  diagnosis.plugins = agents::installed_plugins(invocation.env);
  const std::vector<agents::InstalledPlugin>& plugins = diagnosis.plugins;
  for (const Agent& agent : agents::all()) {
    if (!agent.hooks) continue;
    if (agent.hooks->form == agents::HookForm::printed) {
      if (speaks_of_us(agent, invocation)) diagnosis.connected.emplace_back(agent.name);
      continue;
    }
    const auto here = std::ranges::find(found, &agent, &agents::FoundAgent::agent);
    const auto plugin = std::ranges::find(plugins, agent.kind, &agents::InstalledPlugin::agent);
    try {
      if (AgentCheck(agent, servers, findings, invocation)
              .run(here == found.end() ? nullptr : &*here,
                   plugin == plugins.end() ? nullptr : &*plugin))
        diagnosis.connected.emplace_back(agent.name);
    } catch (const std::exception&) {  // its folder can't be known here
    }
  }
  if (diagnosis.connected.empty()) findings.problem("no-agents");
}

}  // namespace orvane::cli
