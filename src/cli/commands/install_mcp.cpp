#include "cli/commands/install_mcp.h"

#include <filesystem>
#include <optional>
#include <string>

#include "base/settings_file.h"
#include "base/terminal.h"
#include "base/url.h"
#include "base/user_directories.h"
#include "cli/agents/connection.h"
#include "cli/agents/mcp_document.h"
#include "cli/agents/mcp_entry.h"
#include "cli/agents/table.h"
#include "cli/config.h"
#include "cli/hook_credentials.h"
#include "cli/invocation.h"
#include "cli/mcp_connection.h"
#include "core/sanitize.h"
#include "mcp/schema_flavor.h"
#include "mcp/tools.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using agents::Agent;
using agents::McpClient;
using mcp::ToolProfile;

struct InstallMcpArgs {
  McpClient client{};
  std::optional<std::string> server_url;
  std::string name = std::string(agents::usual_entry_name);
  std::optional<std::string> auth_token;
  bool apply = false;
  std::optional<fs::path> config_file;
  bool session_aware = false;
  std::optional<mcp::SchemaFlavor> flavor;
  std::optional<ToolProfile> tool_profile;
};

std::string with_pins(std::string url, std::string_view flavor, bool has_core_tools) {
  const auto pin = [&](std::string_view name, std::string_view value) {
    if (!value.empty())
      url.append(url.find('?') == url.npos ? "?" : "&").append(name).append("=").append(value);
  };
  pin("flavor", flavor);
  pin("profile", has_core_tools ? "core" : "");
  return url;
}

// A bridge is started with little of the user's environment, or none.
bool is_found_by_itself(const fs::path& data_dir, const ProcessEnv& env) {
  const auto home = env.home();
  return home && data_dir == default_data_dir(ProcessEnv{{"HOME", home->native()}});
}

agents::McpWiring wiring_for(const Agent& client, const InstallMcpArgs& args,
                             const Invocation& invocation) {
  const agents::Connection server =
      agents::connection_for(client, args.server_url, args.auth_token, invocation);
  const fs::path& data_dir = invocation.config.data_dir;
  const bool has_core_tools = args.tool_profile == ToolProfile::core;
  // A token that this machine keeps in a file stays there: the bridge reads it.
  const bool is_given = args.auth_token.has_value();
  const bool by_bridge = !agents::takes_http(client) || args.session_aware ||
                         (!is_given && server.token && agents::takes_bridge(client));
  return {.url = with_pins(server.url + "/mcp",
                           args.flavor ? record::name(*args.flavor) : client.mcp->flavor,
                           has_core_tools),
          .token = is_given || !by_bridge ? server.token : std::nullopt,
          .by_bridge = by_bridge,
          .data_dir = is_found_by_itself(data_dir, invocation.env) ? fs::path() : data_dir,
          .has_core_tools = has_core_tools};
}

int run(const InstallMcpArgs& args, Invocation& invocation) {
  const Agent& client = agents::agent_of(args.client);
  const fs::path file =
      args.config_file ? *args.config_file : agents::path_of(client.mcp->file, invocation.env);
  agents::McpWiring wiring = wiring_for(client, args, invocation);

  if (!args.apply) {
    if (wiring.token) wiring.token = "[REDACTED]";
    invocation.say("cli-install-mcp-preview",
                   {{"client", std::string(client.product)}, {"path", display_path(file)}});
    write_stdout("\n" +
                 agents::with_entry("", client, args.name, agents::mcp_entry(client, wiring)));
    return 0;
  }
  const json::Object entry = agents::mcp_entry(client, wiring);
  const SettingsChange change = change_settings_file(
      file,
      [&](const std::string& old) { return agents::with_entry(old, client, args.name, entry); },
      {.holds_secrets = wiring.token.has_value()});
  write_stdout(change.line(file) + "\n");
  return 0;
}

}  // namespace

Command install_mcp_command() {
  return Command::of<InstallMcpArgs>(
      "install-mcp", run,
      {option<&InstallMcpArgs::client>("client"), option<&InstallMcpArgs::server_url>("server_url"),
       option<&InstallMcpArgs::name>("name"), option<&InstallMcpArgs::auth_token>("auth_token"),
       flag<&InstallMcpArgs::apply>("apply"), option<&InstallMcpArgs::config_file>("config_file"),
       flag<&InstallMcpArgs::session_aware>("session_aware"),
       option<&InstallMcpArgs::flavor>("flavor"),
       option<&InstallMcpArgs::tool_profile>("tool_profile")});
}

}  // namespace orvane::cli
