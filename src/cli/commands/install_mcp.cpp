#include "cli/commands/install_mcp.h"

#include <filesystem>
#include <fmt/format.h>
#include <optional>
#include <re2/re2.h>
#include <string>

#include "auth/request_guards.h"
#include "base/child_process.h"
#include "base/error.h"
#include "base/settings_file.h"
#include "base/terminal.h"
#include "base/text.h"
#include "base/url.h"
#include "base/user_directories.h"
#include "cli/agents/connection.h"
#include "cli/agents/mcp_document.h"
#include "cli/agents/mcp_entry.h"
#include "cli/agents/mcp_preview.h"
#include "cli/agents/opencode_version.h"
#include "cli/agents/own_entry.h"
#include "cli/agents/presence.h"
#include "cli/agents/table.h"
#include "cli/line/invocation.h"
#include "cli/serve/container.h"
#include "cli/server/client.h"
#include "cli/server/credentials.h"
#include "cli/settings/config.h"
#include "mcp/schema_flavor.h"
#include "mcp/tools.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using agents::Agent;
using agents::McpClient;
using mcp::ToolProfile;
using namespace std::chrono_literals;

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

// The endpoint with all that the client shall ask of it, beginning with what its user has written.
std::string endpoint(const agents::Connection& server, const Agent& client,
                     const InstallMcpArgs& args) {
  std::string query;
  const auto add = [&](std::string_view pair) {
    if (text::is_blank(pair) || ("&" + query + "&").find(fmt::format("&{}&", pair)) != query.npos)
      return;
    query.append(query.empty() ? "" : "&").append(pair);
  };
  const std::string_view typed = args.server_url ? text::trim(*args.server_url) : "";
  if (const std::size_t mark = typed.find('?'); mark != typed.npos)
    add(typed.substr(mark + 1, typed.find('#') - mark - 1));
  if (const std::string_view flavor = args.flavor ? record::name(*args.flavor) : client.mcp->flavor;
      !flavor.empty())
    add(fmt::format("flavor={}", flavor));
  if (args.tool_profile) add(fmt::format("profile={}", record::name(*args.tool_profile)));
  return server.url + "/mcp" + (query.empty() ? "" : "?" + query);
}

// A bridge is started with little of the user's environment, or none.
bool is_found_by_itself(const fs::path& data_dir, const ProcessEnv& env) {
  const auto home = env.home();
  return home && data_dir == default_data_dir(ProcessEnv{{"HOME", home->native()}});
}

// A development container has its agents with it. One that was made for orvane calls it by its name
// from everywhere.
bool is_called_from_outside(const ProcessEnv& env) {
  if (env.text("ORVANE_IN_CONTAINER")) return true;
  const auto named = in_container(env) ? agents::find_program("orvane", env) : std::nullopt;
  std::error_code unknown;
  return named && fs::equivalent(*named, program_path(), unknown);
}

agents::McpWiring wiring_for(const Agent& client, const InstallMcpArgs& args,
                             const agents::Connection& server, const Invocation& invocation) {
  const fs::path& data_dir = invocation.config.data_dir;
  // A token that this machine keeps in a file stays there: the bridge reads it. So does a sign-in, which is
  // renewed all the time. Where there is none, the bridge still tells in which checkout the agent works: without
  // that its calls are refused as soon as others work elsewhere.
  const bool should_hide_token = server.is_token_kept() || client.mcp->is_published;
  const bool is_own_server = server.url == configured_address(invocation.config).url();
  // While a server of this machine rests, its port may be taken by another account's program: the bridge looks.
  const auto url = Url::parse(server.url);
  const bool is_here = url && is_loopback_host(url->host);
  const bool by_bridge =
      !agents::takes_http(client) || args.session_aware ||
      ((is_here || (server.credential ? should_hide_token : is_own_server)) && agents::takes_bridge(client));
  return {.url = endpoint(server, client, args),
          .token = server.is_token_kept() && by_bridge ? std::nullopt : server.token(),
          .by_bridge = by_bridge,
          .data_dir = is_found_by_itself(data_dir, invocation.env) ? fs::path() : data_dir,
          .tool_profile = args.tool_profile ? record::name(*args.tool_profile) : "",
          .has_plain_name = is_called_from_outside(invocation.env)};
}

void check(const Agent& client, const InstallMcpArgs& args, const agents::Connection& server,
           const agents::McpWiring& wiring) {
  const agents::McpServers& servers = *client.mcp;
  if (args.session_aware && client.kind != AgentKind::claude_code)
    throw ConfigError("--session-aware is supported only for --client claude-code");
  if (!RE2::FullMatch(args.name, RE2(servers.name_form)))
    throw ConfigError("{}; got {}", servers.name_rule, text::quoted(args.name));
  if (wiring.by_bridge) return;
  if (servers.needs_https && !is_this_machine(server.url) && !server.url.starts_with("https://"))
    throw ConfigError(
        "{} requires HTTPS for remote MCP servers (plain HTTP is accepted only on localhost); "
        "configure an HTTPS reverse proxy or pass a loopback URL",
        client.product);
  if (server.is_token_kept() && servers.http.find("{headers}") != std::string_view::npos)
    throw ConfigError(
        "this server's bearer token lives in a file of this machine and orvane does not copy it "
        "into another program's config. {0} keeps only HTTP entries (`type`/`url`/`headers`), so "
        "it can only take the token as a literal header and is not registered automatically. Add "
        "the entry by hand with the header read from that file, or pass the token explicitly with "
        "`ORVANE_AUTH_TOKEN=... orvane install-mcp --client {1} ...` if you accept it being stored "
        "in {0}'s config.",
        client.product, client.name);
}

// --- A token that somebody names for a bridge ----------------------------------------------------

enum class Kept { no, before, now };

// In the data directory the bridge finds it by itself, and the client's file needs none. Hooks find
// it there too: what they have for that server already stays.
Kept keep_for_bridge(const std::string& token, const agents::Connection& server,
                     const Invocation& invocation) {
  const Config& config = invocation.config;
  if (invocation.env.text("ORVANE_HOST_CWD")) return Kept::no;
  const std::string file = display_path(key_path(config.data_dir, server.url));
  Credential present = kept_credential(server.url, Sender::agent, config, 0ms);
  // An agent may have a key of its own where the server's token would let it in, too.
  if (present.kind == Credential::Kind::own && present.token != token) present = {};
  if (present && present.token != token) {
    if (present.kind == Credential::Kind::sign_in)
      invocation.note("cli-install-mcp-has-login");
    else
      invocation.note("cli-install-mcp-other-token", {{"path", file}});
    return Kept::no;
  }
  try {
    if (!present) keep_key(config.data_dir, server.url, token);
  } catch (const std::exception& error) {
    invocation.note("cli-install-mcp-token-not-kept",
                    {{"directory", display_path(config.data_dir)}, {"reason", describe(error)}});
    return Kept::no;
  }
  invocation.note("cli-install-mcp-token-kept", {{"path", file}});
  return present ? Kept::before : Kept::now;
}

struct Plan {
  const Agent& client;
  fs::path file;
  agents::Connection server;
  agents::McpWiring wiring;
};

Plan plan_for(const Agent& client, const InstallMcpArgs& args, const Invocation& invocation) {
  const agents::Connection server =
      agents::connection_for(client, args.server_url, args.auth_token, invocation);
  const agents::McpWiring wiring = wiring_for(client, args, server, invocation);
  check(client, args, server, wiring);
  return {client,
          args.config_file ? *args.config_file : agents::path_of(client.mcp->file, invocation.env),
          server, wiring};
}

SettingsChange apply(const InstallMcpArgs& args, const Plan& plan, const Invocation& invocation) {
  const auto& [client, file, server, planned] = plan;
  agents::McpWiring wiring = planned;
  const auto edit = [&](const std::string& old) {
    return agents::with_entry(old, client, args.name, agents::mcp_entry(client, wiring));
  };
  const std::string written = edited_settings(file, edit);  // refuses before anything is written
  if (agents::has_other_entry(written, client, args.name))
    invocation.note("cli-install-mcp-other-version", {{"name", args.name}, {"path", display_path(file)}});
  Kept kept = Kept::no;
  if (wiring.by_bridge && wiring.token) kept = keep_for_bridge(*wiring.token, server, invocation);
  if (kept != Kept::no) {
    wiring.token.reset();
  } else if (wiring.by_bridge && wiring.token &&
             client.mcp->bridge.find("_env}") == std::string_view::npos) {
    throw ConfigError(
        "refusing to write a token into {}: whoever gets the repository could read it. Keep it on "
        "this machine with `orvane install-hooks --auth-token <token> --apply`, or in "
        "[auth].bearer_token_file, and run this command again without it",
        display_path(file));
  }
  try {
    return change_settings_file(file, edit, {.holds_secrets = wiring.token.has_value()});
  } catch (...) {
    if (kept == Kept::now) fs::remove(key_path(invocation.config.data_dir, server.url));
    throw;
  }
}

// What the entry says of dialect and tools, where nobody chooses anew.
void keep_choices(InstallMcpArgs& args, const json::Value& entry) {
  const std::string url = agents::server_of_entry(entry).value_or("");
  const std::string whole = json::write(entry);
  for (const record::Name& flavor : names_of(mcp::SchemaFlavor{}).all())
    if (!args.flavor && url.find(fmt::format("flavor={}", flavor.name)) != url.npos)
      args.flavor = mcp::SchemaFlavor(flavor.value);
  for (const record::Name& profile : names_of(ToolProfile{}).all())
    if (!args.tool_profile &&
        (url.find(fmt::format("profile={}", profile.name)) != url.npos ||
         whole.find(fmt::format(R"("--profile","{}")", profile.name)) != whole.npos))
      args.tool_profile = ToolProfile(profile.value);
}

int run(const InstallMcpArgs& typed, Invocation& invocation) {
  InstallMcpArgs args = typed;
  const Agent& client = agents::for_installed_version(agents::agent_of(args.client));
  if (args.apply && !args.config_file)
    if (const auto present = agents::installed_entry(client, invocation.env, args.name))
      keep_choices(args, *present);
  const Plan plan = plan_for(client, args, invocation);
  if (!args.apply) {
    write_stdout(agents::mcp_preview(client, plan.file, args.name, plan.wiring, plan.server.url));
    return 0;
  }
  if (client.mcp->format == agents::McpServers::Format::printed)
    throw ConfigError("{}", agents::refusal_to_write(client, plan.wiring, plan.server.url));
  write_stdout(apply(args, plan, invocation).line(plan.file) + "\n");
  if (plan.server.credential && !plan.wiring.by_bridge) write_stdout(agents::token_note(client));
  return 0;
}

}  // namespace

fs::path renew_mcp_entry(const Agent& client, const json::Value& entry,
                         const Invocation& invocation, const std::string& server) {
  InstallMcpArgs args;
  const std::string url = server.empty() ? agents::server_of_entry(entry).value_or("") : server;
  if (!url.empty()) args.server_url = url;
  keep_choices(args, entry);
  const Plan plan = plan_for(client, args, invocation);
  apply(args, plan, invocation);
  return plan.file;
}

Command install_mcp_command() {
  return Command::of<InstallMcpArgs>(
      "install-mcp", run,
      {option<&InstallMcpArgs::client>("client"), option<&InstallMcpArgs::server_url>("server_url"),
       option<&InstallMcpArgs::name>("name"),
       option<&InstallMcpArgs::auth_token>("auth_token").secret(),
       flag<&InstallMcpArgs::apply>("apply"), option<&InstallMcpArgs::config_file>("config_file"),
       flag<&InstallMcpArgs::session_aware>("session_aware"),
       option<&InstallMcpArgs::flavor>("flavor"),
       option<&InstallMcpArgs::tool_profile>("tool_profile")});
}

}  // namespace orvane::cli
