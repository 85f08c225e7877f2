/*
 * Writes an agent's hook scripts into a directory and prints the settings that somebody must merge
 * by hand on the machine where the agent runs. Two views of the same files run through it: args.to
 * is where they are written now, while the printed text names them as the host sees them. Agents
 * whose hooks take the form of a plugin are refused before anything is written.
 */
#include "cli/commands/setup_agent.h"

#include <filesystem>
#include <fmt/format.h>
#include <optional>
#include <string>

#include "base/files.h"
#include "base/text.h"
#include "cli/agents/connection.h"
#include "cli/agents/hook_preview.h"
#include "cli/agents/hook_scripts.h"
#include "cli/agents/table.h"
#include "cli/line/invocation.h"
#include "cli/settings/config.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using agents::Agent;
using agents::Place;

struct SetupAgentArgs {
  agents::HookAgent agent{};
  fs::path to;
  // The directory of the scripts as the host sees it; without it, the normalized args.to is
  // printed.
  std::optional<fs::path> host_prefix;
  std::optional<std::string> server_url;
  std::optional<std::string> auth_token;
  std::optional<fs::path> source;
};

// For whoever reads it on another machine: "~/.codex/hooks.json".
fs::path place_on_host(const Agent& agent, const fs::path& scripts) {
  // With HOME set to "/", path_of yields a path such as "/.codex/hooks.json", and the "~" put
  // before it makes the home-relative form. The hooks member must be set, as it is dereferenced
  // unchecked.
  const Place& place = agent.hooks->file;
  if (place.root == Place::Root::home)
    return "~" + agents::path_of(place, ProcessEnv{{"HOME", "/"}}).native();
  return place.root == Place::Root::data ? scripts / record::name(agent.kind) / "hooks.json"
                                         : fs::path(place.file);
}

int run(const SetupAgentArgs& args, Invocation& invocation) {
  const Agent& agent = agents::agent_of(args.agent);
  const std::string name(agent.name);
  const std::string product(agent.product);
  if (agent.hooks->form == agents::HookForm::plugin)
    throw ConfigError("{}", invocation.localizer.text("cli-setup-agent-needs-program",
                                                      {{"product", product}, {"agent", name}}));
  const agents::Connection server =
      agents::connection_for(agent, args.server_url, args.auth_token, invocation);
  const std::size_t count =
      agents::write_hook_scripts(agent, args.to, args.source.value_or(fs::path()));
  // A sign-in would end within minutes.
  const bool has_token =
      server.credential && server.credential.kind != Credential::Kind::sign_in;
  // Written under args.to and keyed by the server's URL; the same pair, with the host's directory,
  // gives the path printed below.
  if (has_token) agents::write_script_token(args.to, server.url, server.credential.token);
  invocation.note("cli-setup-agent-limits", {{"product", product}});
  invocation.note("cli-setup-agent-extracted", {{"count", count}, {"path", display_path(args.to)}});

  // With --to /out and --host-prefix /srv/hooks, the files land in /out and the text speaks of
  // /srv/hooks.
  const fs::path scripts = args.host_prefix.value_or(files::normalize(args.to));
  const fs::path place = place_on_host(agent, scripts);
  std::string text = fmt::format(
      "# {} — merge into {}\n# Hook scripts (must be reachable from the host that runs {}):\n"
      "#   {}\n# Orvane server: {}\n",
      product, display_path(place), product, display_path(scripts), server.url);
  if (has_token)
    text += fmt::format("# Auth: the token is in {}; who runs {} must be able to read it.\n",
                        display_path(agents::script_token_path(scripts, server.url)), product);
  // The tip shows "<token>" as a placeholder, so the printed text does not carry the real one.
  if (agent.mcp)
    text += fmt::format(
        "# Tip: `install-mcp --client {} --server-url {}{}`, run in the same container,\n"
        "#      prints the entry that gives {} orvane's tools.\n",
        name, server.url, has_token ? " --auth-token <token>" : "", product);
  write_stdout(text + "\n" +
               agents::hooks_as_text(agent, place, {.server_url = server.url, .scripts = scripts},
                                     invocation.env));
  return 0;
}

}  // namespace

Command setup_agent_command() {
  using Args = SetupAgentArgs;
  return Command::of<Args>(
      "setup-agent", run,
      {option<&Args::agent>("agent"), option<&Args::to>("to").required(),
       option<&Args::host_prefix>("host_prefix"), option<&Args::server_url>("server_url"),
       option<&Args::auth_token>("auth_token").secret(), option<&Args::source>("source")});
}

}  // namespace orvane::cli
