#include "cli/commands/auth.h"

#include <chrono>
#include <string>

#include "base/error.h"
#include "base/settings_file.h"
#include "base/toml_document.h"
#include "base/url.h"
#include "cli/agents/mcp_document.h"
#include "cli/agents/own_entry.h"
#include "cli/agents/table.h"
#include "cli/commands/install_mcp.h"
#include "cli/commands/sign_ins.h"
#include "cli/doctor/servers.h"
#include "cli/line/invocation.h"
#include "cli/server/client.h"
#include "cli/server/root_token.h"
#include "cli/settings/config.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using agents::Agent;

struct AuthEnableArgs {
  bool no_mcp = false;
};

// Returns whether that is new.
bool record_token_file(const RootToken& root, const Config& config) {
  if (config.auth.bearer_token_file && !config.auth.token_file_is_default) return false;
  change_settings_file(
      config.file,
      [&](const std::string& old) {
        toml::Document document(old);
        document.set({"auth", "bearer_token_file"}, json::Value(root.setting(config.data_dir)));
        return document.text();
      },
      {.holds_secrets = true});
  return true;
}

// Entries that lead to this server would be refused from now on.
void renew(const Agent& client, const Invocation& invocation) {
  const std::string name(client.product);
  try {
    const auto entry = agents::installed_entry(client, invocation.env);
    if (!entry) return;
    const std::string url = agents::server_of_entry(*entry).value_or("");
    if (url.empty() || is_own_address(url, invocation.config)) {
      const fs::path file = renew_mcp_entry(client, *entry, invocation);
      invocation.say("cli-auth-enable-mcp-renewed",
                     {{"client", name}, {"path", display_path(file)}});
    } else {
      invocation.say("cli-auth-enable-mcp-other", {{"client", name}, {"url", redact_url(url)}});
    }
  } catch (const std::exception& error) {
    invocation.say("cli-auth-enable-mcp-by-hand", {{"client", name}, {"reason", describe(error)}});
  }
}

// The running server may have begun before there was this token: then it asks for none, or for another.
bool requires_token(const Invocation& invocation) {
  const auto is_refused = [&](std::string_view token) {
    try {
      ServerClient(build_server_target(own_address(invocation.config), token, true), invocation.localizer,
                   std::chrono::seconds(2))
          .get_json<Identity>("/identity");
      return false;
    } catch (const std::exception& error) {
      return is_unauthorized(error);
    }
  };
  return is_refused("") && !is_refused(*invocation.config.auth.bearer_token);
}

int enable(const AuthEnableArgs& args, Invocation& invocation) {
  Config& config = invocation.config;
  if (config.auth.bearer_token && !config.auth.token_from_file) {
    // The server may run where nobody has set that variable.
    const bool is_of_shell = invocation.env.text("ORVANE_AUTH_TOKEN").has_value();
    invocation.say(is_of_shell ? "cli-auth-enable-by-variable" : "cli-auth-enable-by-setting");
    return 0;
  }
  // Behind a proxy its own server has a name that tells nothing of this machine.
  const bool has_server =
      is_this_machine(config.server_url) || fs::exists(config.data_dir / "db" / "memory.sqlite");
  if (!has_server)
    throw ConfigError("{}", invocation.localizer.text("cli-auth-enable-no-server",
                                                      {{"url", redact_url(config.server_url)}}));
  const RootToken root = provide_root_token(config);
  invocation.say("cli-auth-enable-token", {{"state", root.is_new ? "generated" : "kept"},
                                           {"path", display_path(root.file)}});
  const bool is_new = record_token_file(root, config);
  invocation.say(is_new ? "cli-auth-enable-recorded" : "cli-auth-enable-named",
                 {{"path", display_path(config.file)}});
  // Hooks and tools find the token there by themselves, unless somebody has given them another one.
  const fs::path key = key_path(config.data_dir, own_address(config));
  invocation.say(fs::exists(key) ? "cli-auth-enable-hooks-kept" : "cli-auth-enable-hooks-given",
                 {{"path", display_path(key)}});

  config.auth.bearer_token = root.token;
  config.auth.bearer_token_file = root.file;
  config.auth.token_from_file = true;
  config.auth.token_file_is_default = false;
  config.auth.stored_token = root.token;
  if (!args.no_mcp)
    for (const Agent& client : agents::all())
      if (client.mcp && client.mcp->format != agents::McpServers::Format::printed)
        renew(client, invocation);
  if (requires_token(invocation))
    invocation.say("cli-auth-enable-required");
  else
    invocation.say("cli-auth-enable-restart", {{"command", start_command(invocation)}});
  return 0;
}

}  // namespace

Command auth_command() {
  return Command::group("auth", {auth_login_command(), auth_logout_command(), auth_status_command(),
                                 Command::of<AuthEnableArgs>(
                                     "enable", enable, {flag<&AuthEnableArgs::no_mcp>("no_mcp")})});
}

}  // namespace orvane::cli
