#include "cli/commands/install_hooks.h"

#include <filesystem>
#include <optional>
#include <string>

#include "base/settings_file.h"
#include "base/terminal.h"
#include "base/text.h"
#include "cli/agents/connection.h"
#include "cli/agents/hook_document.h"
#include "cli/agents/plugin.h"
#include "cli/agents/table.h"
#include "cli/config.h"
#include "cli/hook_credentials.h"
#include "cli/invocation.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using agents::Agent;
using agents::HookAgent;

struct InstallHooksArgs {
  HookAgent agent{};
  std::optional<std::string> server_url;
  std::optional<std::string> auth_token;
  bool apply = false;
  std::optional<fs::path> config_file;
  std::optional<agents::ProjectStrategy> project_strategy;
  bool capture_assistant = false;
  bool absolute_paths = false;
};

int run(const InstallHooksArgs& args, Invocation& invocation) {
  const Agent& agent = agents::agent_of(args.agent);
  const fs::path file =
      args.config_file ? *args.config_file : agents::path_of(agent.hooks->file, invocation.env);
  const agents::Connection server =
      agents::connection_for(agent, args.server_url, args.auth_token, invocation);
  const agents::HookWiring wiring{
      .server_url = server.url,
      .data_dir = invocation.config.data_dir,
      .project_strategy = args.project_strategy.value_or(agents::ProjectStrategy::basename),
      .keeps_answers = args.capture_assistant,
      .has_absolute_paths = args.absolute_paths};
  const fs::path& data_dir = invocation.config.data_dir;
  if (args.apply && server.token && (args.auth_token || !read_hook_token(data_dir)))
    write_hook_credentials(data_dir, *server.token);
  if (agent.hooks->form == agents::HookForm::plugin)
    return agents::install_plugin(agent, file, wiring, args.apply, invocation);

  const json::Object entries = agents::hook_entries(agent, wiring, invocation.env);
  if (!args.apply) {
    invocation.say(
        "cli-install-hooks-preview",
        {{"agent", std::string(agent.product)}, {"path", display_path(file)}, {"url", server.url}});
    write_stdout("\n" + agents::with_hooks("", agent, file, entries));
    return 0;
  }
  const SettingsChange change = change_settings_file(
      file, [&](const std::string& old) { return agents::with_hooks(old, agent, file, entries); });
  write_stdout(change.line(file) + "\n");
  return 0;
}

}  // namespace

Command install_hooks_command() {
  return Command::of<InstallHooksArgs>(
      "install-hooks", run,
      {option<&InstallHooksArgs::agent>("agent"),
       option<&InstallHooksArgs::server_url>("server_url"),
       option<&InstallHooksArgs::auth_token>("auth_token"), flag<&InstallHooksArgs::apply>("apply"),
       option<&InstallHooksArgs::config_file>("config_file"),
       option<&InstallHooksArgs::project_strategy>("project_strategy"),
       flag<&InstallHooksArgs::capture_assistant>("capture_assistant"),
       flag<&InstallHooksArgs::absolute_paths>("absolute_paths")});
}

}  // namespace orvane::cli
