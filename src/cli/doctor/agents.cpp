/*
 * Reads the settings that connect each agent to orvane, its hooks, its tools and its plug-in, and
 * turns what is amiss into findings. For each agent whose hooks aren't merely printed,
 * check_agents runs one AgentCheck, which reads the hooks first because its other checks work on
 * that collected list. Servers named along the way go into a shared list of destinations, and
 * check_agents asks them once the loop is over. check_destinations comes afterwards, with that
 * list and the same Servers, and compares the answers with this machine's own server.
 */
#include "cli/doctor/agents.h"

#include <algorithm>
#include <filesystem>
#include <fmt/format.h>
#include <map>
#include <re2/re2.h>

#include "base/error.h"
#include "base/files.h"
#include "base/settings_file.h"
#include "base/terminal.h"
#include "base/text.h"
#include "cli/agents/agent_settings.h"
#include "cli/agents/hook_command.h"
#include "cli/agents/hook_document.h"
#include "cli/agents/hook_files.h"
#include "cli/agents/installed_plugin.h"
#include "cli/agents/mcp_document.h"
#include "cli/agents/own_entry.h"
#include "cli/agents/presence.h"
#include "cli/agents/skills.h"
#include "cli/checkout/checkout.h"
#include "cli/settings/config.h"
#include "core/routing.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using agents::Agent;
using agents::HookForm;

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
  // Only one of the three alternatives can match, and RE2 leaves the strings of the others empty,
  // so joining them gives the name however it was quoted.
  std::string quoted, single, plain;
  // Where is_own_file holds, no program is taken from the text. is_there then lets the hook pass,
  // while its event and server are still read below.
  if (!agents::is_own_file(command) &&
      RE2::PartialMatch(command, program, &quoted, &single, &plain))
    said.program =
        text::replace_all(quoted + single + plain, "$HOME", env.home().value_or("/").native());
  RE2::PartialMatch(command, event, &said.event);
  RE2::PartialMatch(command, server, &said.server);
  return said;
}

// Leans towards yes, so that a finding needs a program that was really looked for. An empty name
// passes, a bare name goes through find_program, and a name with a slash is tested as a path.
bool is_there(const std::string& program, const ProcessEnv& env) {
  if (program.empty() || program.find('=') != program.npos) return true;  // "NAME=value program"
  std::error_code unknown;
  return program.find('/') == program.npos ? agents::find_program(program, env).has_value()
                                           : fs::exists(program, unknown);
}

// Serves for one run, since hooks_ only grows. It holds references, so what it is given must
// outlive it; the agent must outlive the destinations too, as they keep its address.
class AgentCheck {
 public:
  AgentCheck(const Agent& agent, std::vector<Destination>& destinations, Findings& findings,
             const Invocation& invocation)
      : agent_(agent), destinations_(destinations), findings_(findings), invocation_(invocation) {}

  // Returns whether the agent reports to orvane, or would.
  bool run(const agents::FoundAgent* found, PluginCheck* check) {
    // A plug-in that is installed but disabled counts as none from here on. This has to be settled
    // before read_hooks, because check_switches looks at plugin_.
    plugin_ = check && check->plugin.is_enabled ? check : nullptr;
    const bool is_readable = read_hooks();
    if (plugin_) check_beside_plugin();
    if (hooks_.empty()) {
      // Only an agent that was found here is worth the hint. Where a file couldn't be read, that
      // has been reported already, and hooks may well stand in it.
      if (!plugin_ && found && is_readable) hint("not-connected");
      return plugin_;
    }
    check_programs();
    check_events();
    // There is one destination for each hook with a server, so the same address may come up many
    // times. check_destinations keeps that from repeating a finding.
    for (const auto& [path, hook] : hooks_) lead_to("hooks", hook.server);
    if (!plugin_) check_tools();
    return true;
  }

 private:
  fluent::Arguments with_agent(const fluent::Arguments& arguments) const {
    fluent::Arguments all = {{"agent", agent_.name}, {"product", agent_.product}};
    all.insert(all.end(), arguments.begin(), arguments.end());
    return all;
  }
  // The agent's name goes along apart from the arguments, so that later checks can tell whose
  // finding it is. check_coverage stays silent about an agent that has one already.
  void problem(std::string_view name, const fluent::Arguments& arguments = {}) {
    findings_.add(Finding::Weight::problem, name, with_agent(arguments), agent_.name);
  }
  void hint(std::string_view name, const fluent::Arguments& arguments = {}) {
    findings_.add(Finding::Weight::hint, name, with_agent(arguments), agent_.name);
  }

  void lead_to(std::string_view whose, const std::string& url) {
    if (!url.empty()) destinations_.push_back({&agent_, whose, url});
  }

  // A plug-in brings hooks, tools and skills.
  void check_beside_plugin() {
    const bool is_codex = agent_.kind == AgentKind::codex;
    const std::string program = is_codex ? "codex" : "claude";
    const std::string id(agents::plugin_id);
    if (!hooks_.empty()) {
      plugin_->settings_hooks = hooks_.front().first;
      problem("hooks-beside-plugin",
              {{"path", display_path(hooks_.front().first)},
               {"command",
                fmt::format("{} plugin {} {}", program, is_codex ? "remove" : "uninstall", id)}});
    }
    // Any difference counts, a newer plug-in as much as an older one. Nothing is said where the
    // version isn't known.
    if (const auto& version = plugin_->plugin.version; version && *version != ORVANE_VERSION)
      hint("plugin-version",
           {{"version", *version},
            {"own", ORVANE_VERSION},
            {"command",
             (is_codex ? "codex plugin marketplace upgrade orvane && codex plugin add "
                       : "claude plugin marketplace update orvane && claude plugin update ") +
                 id}});
    if (has_tools_of_its_own()) {
      plugin_->settings_mcp = agents::path_of(agent_.mcp->file, invocation_.env);
      hint("tools-beside-plugin", {{"path", display_path(*plugin_->settings_mcp)},
                                   {"command", program + " mcp remove orvane"}});
    }
    if (is_codex) return;
    for (const agents::SkillFolder& folder :
         agents::plan_skills({agents::SkillScope::global, agents::SkillAgent::claude_code},
                             invocation_.env)
             .folders) {
      // One file with the marker makes the folder ours. A file that yields no text counts as one
      // without it.
      const bool has_ours = std::ranges::any_of(folder.files, [](const agents::SkillFile& file) {
        return files::read_trimmed(file.path).value_or("").find(routing::skill_marker) !=
               std::string::npos;
      });
      if (!has_ours) continue;
      plugin_->installed_skills = folder.path;
      hint("skills-beside-plugin", {{"path", display_path(folder.path)}});
    }
  }

  // Without the catch, broken tool settings would end the whole run in an exception, and
  // check_agents would then leave the agent out of the connected ones despite its plug-in.
  bool has_tools_of_its_own() const {
    try {
      return agents::installed_entry(agent_, invocation_.env).has_value();
    } catch (const std::exception&) {  // it can't be read
      return false;
    }
  }

  // Returns false where something can't be read.
  bool read_hooks() {
    place_ = agents::path_of(agent_.hooks->file, invocation_.env, invocation_.config.data_dir);
    std::vector<fs::path> files = agents::hook_paths(agent_, place_);
    // The checkout's own files come after the general ones, an order that check_events relies on.
    // A path that is already listed isn't added again, or its hooks would be counted double and
    // reported as hooks-twice.
    if (agent_.hooks->local_file && working_directory(invocation_.env))
      for (const fs::path& path :
           agents::hook_paths(agent_, agents::path_of(*agent_.hooks->local_file, invocation_.env)))
        if (std::ranges::find(files, path) == files.end()) files.push_back(path);
    bool are_readable = true;
    // `&=` doesn't stop at the first failure as `&&` would, so the remaining files are still read
    // and each broken one is reported.
    for (const fs::path& path : files) are_readable &= read_hooks_in(path);
    return are_readable;
  }

  // Empty settings count as readable and without hooks. If reading or parsing throws, the file is
  // reported and none of its hooks are collected, but those from other files stay.
  bool read_hooks_in(const fs::path& path) {
    std::string settings;
    try {
      settings = read_settings_file(path);
      if (settings.empty()) return true;
      if (agents::has_hook_document(agent_))
        check_switches(path, agents::settings_of(agent_, path, settings), settings);
    } catch (const std::exception& error) {
      say_unreadable(path, error);
      return false;
    }
    for (const std::string& command : agents::installed_commands(agent_, settings))
      hooks_.emplace_back(path, read_command(command, invocation_.env));
    return true;
  }

  // Tries the backups in the order of backups_of and offers a `cp` of the first that parses over
  // the broken file. Where none does, the finding goes without a command.
  void say_unreadable(const fs::path& path, const std::exception& error) {
    const fluent::Arguments arguments = {{"path", display_path(path)}, {"reason", describe(error)}};
    for (const fs::path& backup : backups_of(path)) {
      try {
        agents::settings_of(agent_, path, read_settings_file(backup));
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

  // A switch matters only where it silences something of ours, that is, an enabled plug-in or
  // commands in this very file. The first switch that is on ends the check, so a file gets at most
  // one finding here.
  void check_switches(const fs::path& path, const json::Value& settings, const std::string& text) {
    if (!plugin_ && agents::installed_commands(agent_, text).empty()) return;
    for (const std::string_view name : {"disableAllHooks", "allowManagedHooksOnly"}) {
      const json::Value* value = json::find(settings, name);
      if (!value || *value != true) continue;
      if (plugin_) plugin_->hooks_disabled_by = name;
      // Turns `"disableAllHooks" : true` into `"disableAllHooks": false` and leaves the rest of
      // the file alone. If the path is a symbolic link, sed edits its target and doesn't replace
      // the link with a file.
      const std::string command =
          fmt::format(R"(sed -i --follow-symlinks 's/"{0}" *: *true/"{0}": false/' {1})", name,
                      text::shell_quoted(path.native()));
      return problem("hooks-off",
                     {{"path", display_path(path)}, {"setting", name}, {"command", command}});
    }
    if (agents::are_hooks_off(agent_, text))
      problem("hooks-disabled", {{"path", display_path(path)}, {"setting", "enabled"}});
  }

  // Stops at the first hook whose program is missing, so an agent gets one such finding however
  // many hooks share the program.
  void check_programs() {
    for (const auto& [path, hook] : hooks_)
      if (!is_there(hook.program, invocation_.env))
        return problem("hooks-without-program",
                       {{"path", display_path(path)}, {"program", display_path(hook.program)}});
  }

  // Agents run every hook that they find, in whichever file. Several of their events may be one to
  // us. Those of a checkout may report to another server.
  void check_events() {
    // Counts how many of the agent's events go by the same word with us. If two of them do, two
    // hooks with that word in one file are as they should be, and a third is one too many.
    std::map<std::string, int> expected;
    for (const std::string_view event : text::split(agent_.hooks->events, ' '))
      ++expected[std::string(agents::event_word(event))];
    std::map<std::pair<std::string, fs::path>, int> present;
    for (const auto& [path, hook] : hooks_) {
      if (hook.event.empty()) continue;
      // A word that isn't expected at all has a count of 0 here; the maximum with 1 lets it appear
      // once in a file before it counts as double.
      if (++present[{hook.event, path}] > std::max(expected[hook.event], 1))
        return problem("hooks-twice", {{"path", display_path(path)}});
      // Later files are compared with the file of the very first hook. Hooks are collected file by
      // file, so that one is fully counted by the time another comes up. It is a duplicate only if
      // it lies in another folder, reports to the same server and has an event that the first file
      // has too.
      const auto& [first, its_hook] = hooks_.front();
      if (path.parent_path() == first.parent_path() || hook.server != its_hook.server ||
          !present.contains({hook.event, first}))
        continue;
      // In the form of scripts the hooks are files of their own, so the folder is named and not a
      // single script.
      const fs::path other = agent_.hooks->form == HookForm::scripts ? path.parent_path() : path;
      return problem("hooks-in-two-files", {{"path", display_path(first)},
                                            {"other", display_path(other)},
                                            {"file", text::shell_quoted(other.native())}});
    }
  }

  void check_tools() {
    if (!agent_.mcp || agent_.mcp->format == agents::McpServers::Format::printed) return;
    const fs::path file = agents::path_of(agent_.mcp->file, invocation_.env);
    std::optional<json::Value> entry;
    try {
      // The parsed result isn't needed. The call is there to throw on a broken file, so that it is
      // reported as such and not as one without tools.
      if (const std::string settings = read_settings_file(file); !settings.empty())
        agents::settings_of(agent_, file, settings);
      entry = agents::installed_entry(agent_, invocation_.env);
    } catch (const std::exception& error) {
      return say_unreadable(file, error);
    }
    if (!entry) return hint("no-tools");
    const std::string program(json::text_of(*entry, "command"));
    // Only our own bridge is tested for its program; other entries go straight on to the address
    // of their server.
    if (agents::is_own_bridge(*entry) && !is_there(program, invocation_.env))
      return problem("tools-without-program", {{"program", display_path(program)}});
    std::string url = agents::server_of_entry(*entry).value_or("");
    url = url.substr(0, url.find('?'));
    if (url.ends_with("/mcp")) url.resize(url.size() - 4);
    lead_to("tools", url);
  }

  const Agent& agent_;
  std::vector<Destination>& destinations_;
  Findings& findings_;
  const Invocation& invocation_;
  PluginCheck* plugin_ = nullptr;  // that counts
  fs::path place_;
  // In the order of reading, so the front belongs to the first file that had any hook.
  std::vector<std::pair<fs::path, HookCommand>> hooks_;
};

// For settings that their user alone writes.
bool speaks_of_us(const Agent& agent, const Invocation& invocation) {
  try {
    const std::string settings = read_settings_file(
        agents::path_of(agent.hooks->file, invocation.env, invocation.config.data_dir));
    // A plain search in the raw text, without parsing. Settings that can't be read count as silent
    // about us.
    return settings.find("--agent " + std::string(agent.name)) != settings.npos;
  } catch (const std::exception&) {
    return false;
  }
}

}  // namespace

std::vector<Destination> check_agents(Servers& servers, Diagnosis& diagnosis, Findings& findings,
                                      const Invocation& invocation) {
  const std::vector<agents::FoundAgent> found = agents::find_agents(invocation.env);
  // The plug-ins are all stored before the loop below, because each AgentCheck gets a pointer into
  // this list, and adding to it later could leave that pointer dangling.
  for (agents::InstalledPlugin& plugin : agents::installed_plugins(invocation.env))
    diagnosis.plugins.push_back({.plugin = std::move(plugin)});
  std::vector<Destination> destinations;
  for (const Agent& agent : agents::all()) {
    if (!agent.hooks) continue;
    // There is no AgentCheck for printed hooks, so such an agent can count as connected but adds
    // no destinations.
    if (agent.hooks->form == agents::HookForm::printed) {
      if (speaks_of_us(agent, invocation)) diagnosis.connected.emplace_back(agent.name);
      continue;
    }
    // Compares addresses, not names: a found agent has to point to the same table entry that
    // agents::all() goes through.
    const auto here = std::ranges::find(found, &agent, &agents::FoundAgent::agent);
    const auto plugin = std::ranges::find(
        diagnosis.plugins, agent.kind, [](const PluginCheck& check) { return check.plugin.agent; });
    try {
      // If the check throws, the agent isn't counted as connected, but findings and destinations
      // that it added before remain.
      if (AgentCheck(agent, destinations, findings, invocation)
              .run(here == found.end() ? nullptr : &*here,
                   plugin == diagnosis.plugins.end() ? nullptr : &*plugin))
        diagnosis.connected.emplace_back(agent.name);
    } catch (const std::exception&) {  // its folder can't be known here
    }
  }
  // A server that others reach may well have no agent beside it.
  const bool is_for_others = !is_this_machine("http://" + invocation.config.bind);
  if (diagnosis.connected.empty())
    findings.add(is_for_others ? Finding::Weight::hint : Finding::Weight::problem, "no-agents");
  for (const Destination& destination : destinations) servers.ask(destination.url);
  return destinations;
}

namespace {

// By whatever name of this machine they are called.
bool is_same_server(const std::string& one, const std::string& other) {
  const auto first = Url::parse(one), second = Url::parse(other);
  return one == other ||
         (is_this_machine(one) && is_this_machine(other) && first && second && first->port == second->port);
}

}  // namespace

void check_destinations(const std::vector<Destination>& destinations, Servers& servers,
                        Findings& findings, const Invocation& invocation) {
  const std::string own = own_server_url(invocation.config);
  const bool answers = servers.state(own).answers;
  // Where the server of this machine will be, once it runs.
  const std::string here = own_address(invocation.config);
  const auto tell = [&](Finding::Weight weight, const std::string& name, const Destination& destination,
                        const std::string& other) {
    const agents::Agent& agent = *destination.agent;
    // Keeps each agent to one finding of a name, since an agent with ten hooks has ten
    // destinations, often with the same address.
    const bool is_told = std::ranges::any_of(findings.all, [&](const Finding& finding) {
      return finding.name == name && finding.agent == agent.name;
    });
    if (!is_told)
      findings.add(weight, name,
                   {{"agent", agent.name}, {"product", agent.product}, {"url", destination.url}, {"own", other}},
                   agent.name);
  };
  for (const Destination& destination : destinations) {
    const auto& [agent, whose, url] = destination;
    // Nothing is amiss with our own server, nor, while it isn't running, with the address that it
    // will have.
    if (is_same_server(url, own) || (!answers && url == here)) continue;
    const bool is_here = is_this_machine(url);
    if (!servers.state(url).answers) {
      if (!answers && !is_here) continue;  // the network may be down
      // The name is put together from both facts: silent hooks on this machine give
      // `hooks-elsewhere`, silent tools on another one `tools-away`.
      tell(Finding::Weight::problem, fmt::format("{}-{}", whose, is_here ? "elsewhere" : "away"), destination, own);
    } else if (whose == "hooks" && answers) {
      tell(Finding::Weight::hint, "hooks-with-others", destination, own);
    }
  }
  // What an agent reports is of no use to it where its tools ask somebody else.
  for (const Destination& tools : destinations) {
    // Takes the agent's first hook destination to stand for its hooks.
    const auto hooks = std::ranges::find_if(destinations, [&](const Destination& destination) {
      return destination.agent == tools.agent && destination.whose == "hooks";
    });
    if (tools.whose != "tools" || hooks == destinations.end() || is_same_server(tools.url, hooks->url)) continue;
    // Both must answer, as a silent server has had its turn in the loop above.
    if (servers.state(tools.url).answers && servers.state(hooks->url).answers)
      tell(Finding::Weight::problem, "tools-apart", tools, hooks->url);
  }
}

}  // namespace orvane::cli
