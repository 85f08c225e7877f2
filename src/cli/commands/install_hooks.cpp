#include "cli/commands/install_hooks.h"

#include <filesystem>
#include <fmt/format.h>
#include <optional>
#include <string>

#include "base/error.h"
#include "base/terminal.h"
#include "base/text.h"
#include "cli/agents/connection.h"
#include "cli/agents/hook_document.h"
#include "cli/agents/hook_files.h"
#include "cli/agents/hook_preview.h"
#include "cli/agents/hook_scripts.h"
#include "cli/agents/omp_profile.h"
#include "cli/agents/opencode_version.h"
#include "cli/agents/plugin.h"
#include "cli/agents/table.h"
#include "cli/checkout/strangers_repository.h"
#include "cli/line/invocation.h"
#include "cli/server/credentials.h"
#include "cli/server/stored_login.h"
#include "cli/settings/capture_mode.h"
#include "cli/settings/config.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using agents::Agent;
using agents::HookAgent;
using agents::HookFile;
using agents::HookForm;

enum class HookScope { global, project };
const record::Names& names_of(HookScope) {
  using enum HookScope;
  static const record::Names names("HookScope", {{global, "global"}, {project, "project"}});
  return names;
}

struct InstallHooksArgs {
  HookAgent agent{};
  std::optional<fs::path> hooks_dir;
  std::optional<std::string> server_url;
  std::optional<std::string> auth_token;
  std::optional<std::string> as_user;
  bool apply = false;
  std::optional<fs::path> config_file;
  HookScope scope{};
  std::optional<agents::ProjectStrategy> project_strategy;
  bool capture_assistant = false;
  std::optional<CaptureMode> capture_mode;
  bool no_capture_prompts = false;
  bool capture_prompts = false;
  std::optional<std::string> profile;
  bool absolute_paths = false;
  bool is_refresh = false;  // after an upgrade: nothing is chosen, and nobody needs to hear what was

  bool is_local() const { return scope == HookScope::project; }
  bool takes_scripts() const {
    return hooks_dir && agents::agent_of(agent).hooks->form != HookForm::plugin;
  }
};

// --- Before anything is written ------------------------------------------------------------------

void check(const InstallHooksArgs& args, const Agent& agent, const Localizer& localizer) {
  const auto refuse = [&](std::string_view id) {
    throw ConfigError("{}", localizer.text(id, {{"agent", std::string(agent.name)}}));
  };
  if (args.is_local() && !agent.hooks->local_file) refuse("cli-install-hooks-no-local-hooks");
  if (args.capture_assistant && !agent.hooks->tells_answers) refuse("cli-install-hooks-no-answers");
  if ((args.no_capture_prompts || args.capture_prompts) && !agent.hooks->can_skip_prompts)
    refuse("cli-install-hooks-needs-prompts");
}

fs::path place_of(const InstallHooksArgs& args, const Agent& agent, const Invocation& invocation) {
  if (args.config_file) return *args.config_file;
  const agents::Place& place = args.is_local() ? *agent.hooks->local_file : agent.hooks->file;
  if (place.root == agents::Place::Root::omp && args.profile)
    return agents::path_of(place, agents::with_omp_profile(invocation.env, *args.profile));
  return agents::path_of(place, invocation.env, invocation.config.data_dir);
}

// Our commands in the hooks that the agent has now.
std::vector<std::string> installed_commands(const Agent& agent, const fs::path& place) {
  std::vector<std::string> commands;
  try {
    for (const fs::path& path : agents::hook_paths(agent, place))
      for (std::string& command : agents::installed_commands(agent, read_settings_file(path)))
        commands.push_back(std::move(command));
  } catch (const std::exception&) {  // whoever writes the file will say what is wrong with it
  }
  return commands;
}

std::optional<std::string> installed_server(const Agent& agent, const fs::path& place) {
  for (const std::string& command : installed_commands(agent, place)) {
    for (const std::string_view before :
         {"--server-url ", "ORVANE_HOOK_URL=", "const SERVER = \""}) {
      const std::size_t found = command.find(before);
      if (found == command.npos) continue;
      std::string_view url = std::string_view(command).substr(found + before.size());
      if (url.starts_with('\'')) url.remove_prefix(1);
      return std::string(url.substr(0, url.find_first_of(" '\"")));
    }
  }
  return std::nullopt;
}

// --- The token -----------------------------------------------------------------------------------

// Puts the token where hooks find it by themselves. Returns it if that can't be done.
std::optional<std::string> keep_token(const agents::Connection& server,
                                      const InstallHooksArgs& args, const Invocation& invocation) {
  const fs::path& data_dir = invocation.config.data_dir;
  const Credential& credential = server.credential;
  const bool is_sign_in = credential.kind == Credential::Kind::sign_in;
  if (args.takes_scripts()) {
    if (credential && !is_sign_in)
      agents::write_script_token(*args.hooks_dir, server.url, credential.token);
    return std::nullopt;
  }
  if (!credential) give_login_to(data_dir, server.url);
  if (!credential || server.is_token_kept()) return std::nullopt;
  try {
    keep_key(data_dir, server.url, credential.token);
    return std::nullopt;
  } catch (const std::exception& error) {
    const std::string directory = display_path(data_dir);
    if (args.is_local())
      std::throw_with_nested(ConfigError(
          "could not persist the hook auth token under {}; refusing to embed it in the "
          "project-local {} instead. Install with a writable data dir, or use `--scope global`",
          directory, agents::agent_of(args.agent).hooks->local_file->file));
    invocation.note("cli-install-hooks-token-embedded",
                    {{"directory", directory}, {"reason", describe(error)}});
    return credential.token;
  }
}

// --- Writing -------------------------------------------------------------------------------------

// Returns whether the file has changed.
bool write(const HookFile& file, bool holds_token, bool is_refresh) {
  const SettingsChange change = change_settings_file(
      file.path, file.edit, {.backups = file.backups, .holds_secrets = holds_token});
  if (file.is_script) fs::permissions(file.path, fs::perms::owner_exec, fs::perm_options::add);
  const bool is_changed = change.outcome != SettingsChange::Outcome::unchanged;
  if (is_changed || !is_refresh) write_stdout(change.line(file.path) + "\n");
  return is_changed;
}

void say_capture_mode(const InstallHooksArgs& args, const Invocation& invocation) {
  const fs::path& data_dir = invocation.config.data_dir;
  if (args.capture_mode) store_capture_mode(data_dir, *args.capture_mode);
  const CaptureMode mode = stored_capture_mode(data_dir);
  invocation.say("cli-install-hooks-capture-mode", {{"mode", std::string(record::name(mode))}});
  if (mode != CaptureMode::allowlist) return;
  invocation.say("cli-install-hooks-needs-marker");
  if (args.takes_scripts()) invocation.say("cli-install-hooks-mode-not-in-force");
}

void warn_of_wrappers(const Agent& agent, const HookFile& file, const Invocation& invocation) {
  if (!agents::has_hook_document(agent)) return;
  for (const std::string& event : agents::risky_events(agent, read_settings_file(file.path)))
    invocation.note("cli-install-hooks-risky-event", {{"path", display_path(file.path)},
                                                      {"event", event},
                                                      {"agent", std::string(agent.product)}});
  for (const std::string& command : agents::doubtful_hooks(agent, read_settings_file(file.path)))
    invocation.note(
        "cli-install-hooks-foreign-hook",
        {{"path", display_path(file.path)}, {"command", std::string(text::trim(command))}});
}

// Hooks of both scopes run, and those of a checkout name places on this machine.
void warn_of_scopes(const InstallHooksArgs& args, const Agent& agent, const fs::path& place,
                    const Invocation& invocation) {
  if (args.config_file || !agent.hooks->local_file) return;
  const fs::path other = agents::path_of(
      args.is_local() ? agent.hooks->file : *agent.hooks->local_file, invocation.env);
  if (other != place && !installed_commands(agent, other).empty())
    invocation.note("cli-install-hooks-both-scopes",
                    {{"path", display_path(other)}, {"agent", std::string(agent.product)}});
  if (!args.is_local()) return;
  try {
    const auto repository = find_repository(place.parent_path());
    if (repository && StrangersGit(*repository).ask({"check-ignore", "-q", place}).status == 1)
      invocation.note("cli-install-hooks-not-ignored",
                      {{"path", display_path(place)},
                       {"pattern", "**/" + std::string(agent.hooks->local_file->file)}});
  } catch (const std::exception&) {  // no git, no commits
  }
}

int apply(const InstallHooksArgs& args, const Agent& agent, const fs::path& place,
          const agents::Connection& server, agents::HookWiring wiring,
          const Invocation& invocation) {
  std::vector<HookFile> files = agents::hook_files(agent, place, wiring, invocation.env);
  for (const HookFile& file : files)
    if (file.is_needed) edited_settings(file.path, file.edit);

  wiring.token = keep_token(server, args, invocation);
  if (wiring.token) files = agents::hook_files(agent, place, wiring, invocation.env);
  if (!args.is_refresh) say_capture_mode(args, invocation);
  bool is_changed = false;
  for (HookFile& file : files) {
    if (args.is_local() && file.backups.empty())
      file.backups = wiring.data_dir / "backups" / "hooks";
    try {
      is_changed |= write(file, wiring.token.has_value(), args.is_refresh);
      warn_of_wrappers(agent, file, invocation);
    } catch (const std::exception& error) {
      if (file.is_needed) throw;
      invocation.note("cli-install-hooks-skipped",
                      {{"path", display_path(file.path)}, {"reason", describe(error)}});
    }
  }
  if (args.is_refresh && !is_changed) return 0;
  warn_of_scopes(args, agent, place, invocation);
  write_stdout(agents::notes_after(agent, place, wiring, is_changed, invocation.localizer));
  return 0;
}

// --- The command ---------------------------------------------------------------------------------

agents::HookWiring wiring_for(const InstallHooksArgs& args, const agents::Connection& server,
                              const Config& config, const ProcessEnv& env) {
  agents::HookWiring wiring{.server_url = server.url,
                            .data_dir = config.data_dir,
                            .project_strategy = args.project_strategy,
                            .keeps_answers = args.capture_assistant,
                            .has_absolute_paths = args.absolute_paths};
  if (args.no_capture_prompts || args.capture_prompts) wiring.takes_prompts = args.capture_prompts;
  if (args.takes_scripts()) {
    wiring.scripts = agents::find_hook_scripts(agents::agent_of(args.agent), *args.hooks_dir);
    // A container may have them at another path than the agent.
    if (const auto folder = env.path("ORVANE_HOOKS_HOST_ROOT")) wiring.scripts = *folder;
  }
  return wiring;
}

// The name goes nowhere else: the server knows whose token it is.
void say_user(const InstallHooksArgs& args, const agents::Connection& server,
              const Invocation& invocation) {
  if (text::is_blank(args.as_user.value_or(""))) return;
  if (!server.credential)
    throw ConfigError(
        "--as-user '{0}' requires --auth-token (issue one with `orvane api-key add --username {0} "
        "--label <label>`)",
        *args.as_user);
  invocation.note("cli-install-hooks-as-user", {{"user", *args.as_user}});
}

// People choose scripts once, for all agents, by a variable.
bool wants_scripts(const ProcessEnv& env) {
  const std::string platform = text::ascii_lower(env.text("ORVANE_HOOK_PLATFORM").value_or(""));
  return platform == "posix" || platform == "unix";
}

int run(const InstallHooksArgs& typed, Invocation& invocation) {
  InstallHooksArgs args = typed;
  if (wants_scripts(invocation.env) && !args.hooks_dir) {
    args.hooks_dir = invocation.config.data_dir / "hooks" / "scripts";
    if (args.apply && args.takes_scripts())
      agents::write_hook_scripts(agents::agent_of(args.agent), *args.hooks_dir);
  }
  const Agent& agent = agents::for_installed_version(agents::agent_of(args.agent));
  check(args, agent, invocation.localizer);
  const fs::path place = place_of(args, agent, invocation);
  // Hooks in a checkout may have come with it, and it has no say in where its users' work goes.
  const auto installed = args.is_local() ? std::nullopt : installed_server(agent, place);
  const agents::Connection server =
      agents::connection_for(agent, args.server_url, args.auth_token, invocation, installed);
  say_user(args, server, invocation);
  agents::HookWiring wiring = wiring_for(args, server, invocation.config, invocation.env);

  if (agent.hooks->form == HookForm::plugin) {
    for (const std::string& code : installed_commands(agent, place))
      wiring = agents::chosen_earlier(agent, wiring, code);
    if (args.apply) {
      wiring.token = keep_token(server, args, invocation);
      if (!args.is_refresh) say_capture_mode(args, invocation);
    }
    return agents::install_plugin(agent, place, wiring, args.apply, invocation);
  }
  if (args.apply && agent.hooks->form != HookForm::printed)
    return apply(args, agent, place, server, wiring, invocation);
  if (args.apply) {  // what is printed is all that goes to standard output
    keep_token(server, args, invocation);
    if (args.capture_mode) store_capture_mode(wiring.data_dir, *args.capture_mode);
  }
  write_stdout(
      agents::hook_preview(agent, place, wiring, server.credential && !args.apply, invocation.env));
  return 0;
}

// How the installed hooks name a path: below the home directory often as "$HOME/...".
std::string_view below_home(std::string_view path, const ProcessEnv& env) {
  const std::string home = env.home().value_or("").native() + "/";
  return home.size() > 1 && path.starts_with(home) ? path.substr(home.size()) : path;
}

// The arguments that write the hooks of an agent as they are. Nothing where it has none of ours, or none that this
// command has written for this data directory: people write some themselves.
std::optional<InstallHooksArgs> arguments_of_installed(const Agent& agent, const Invocation& invocation) {
  const auto name = record::find<HookAgent>(agent.name);
  if (!name || !agent.hooks) return std::nullopt;
  InstallHooksArgs args{.agent = *name, .apply = true, .is_refresh = true};
  const fs::path place = place_of(args, agent, invocation);
  args.server_url = installed_server(agent, place);
  if (!args.server_url) return std::nullopt;
  const std::string data_dir = invocation.config.data_dir, home = invocation.env.home().value_or("").native();
  for (const std::string& command : installed_commands(agent, place)) {
    const bool is_of_others = command.find("--data-dir") != command.npos &&
                              command.find(below_home(data_dir, invocation.env)) == command.npos;
    if (is_of_others || command.find("ORVANE_HOOK_URL=") != command.npos) return std::nullopt;
    args.absolute_paths |= !home.empty() && command.find(home + "/") != command.npos;
  }
  return args;
}

}  // namespace

int refresh_installed_hooks(Invocation& invocation) {
  int failed = 0;
  for (const Agent& agent : agents::all()) {
    const std::string name(agent.name);
    try {
      if (const auto args = arguments_of_installed(agent, invocation)) run(*args, invocation);
    } catch (const std::exception& error) {
      ++failed;
      invocation.note("cli-upgrade-hooks-stay", {{"agent", name}, {"reason", describe(error)}});
    }
  }
  return failed;
}

Command install_hooks_command() {
  return Command::of<InstallHooksArgs>(
      "install-hooks", run,
      {option<&InstallHooksArgs::agent>("agent"), option<&InstallHooksArgs::hooks_dir>("hooks_dir"),
       option<&InstallHooksArgs::server_url>("server_url"),
       option<&InstallHooksArgs::auth_token>("auth_token").secret(),
       option<&InstallHooksArgs::as_user>("as_user"), flag<&InstallHooksArgs::apply>("apply"),
       option<&InstallHooksArgs::config_file>("config_file"),
       option<&InstallHooksArgs::scope>("scope").excludes({"config_file"}),
       option<&InstallHooksArgs::project_strategy>("project_strategy"),
       flag<&InstallHooksArgs::capture_assistant>("capture_assistant"),
       option<&InstallHooksArgs::capture_mode>("capture_mode"),
       flag<&InstallHooksArgs::no_capture_prompts>("no_capture_prompts")
           .excludes({"capture_prompts"}),
       flag<&InstallHooksArgs::capture_prompts>("capture_prompts"),
       option<&InstallHooksArgs::profile>("profile"),
       flag<&InstallHooksArgs::absolute_paths>("absolute_paths")});
}

}  // namespace orvane::cli
