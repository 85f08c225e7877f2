#include "cli/doctor/servers.h"

#include <chrono>
#include <fmt/format.h>

#include "base/error.h"
#include "base/files.h"
#include "base/terminal.h"
#include "base/text.h"
#include "cli/agents/own_command.h"
#include "cli/server/hook_credentials.h"
#include "cli/server/serve_lock.h"
#include "cli/server/user_service.h"
#include "cli/settings/config.h"
#include "store/store.h"

namespace orvane::cli {
namespace {

using namespace std::chrono_literals;

constexpr int usual_port = 49374;
constexpr auto login_patience = 300ms;  // for a new token, where the last one has ended

ServerState look_at(const std::string& url, const std::string& token, const Localizer& localizer,
                    Deadline end) {
  ServerState state;
  ServerClient server(build_server_target(url, token, true), localizer);
  server.end_at(end);
  try {
    server.check_health_document();
    state.answers = true;
  } catch (const std::exception& error) {
    if (!server_unreachable(error)) state.reason = describe(error);
    return state;
  }
  try {
    state.identity = server.get_json<Identity>("/identity");
  } catch (const std::exception& error) {
    const auto* refusal = find_in_chain<ServerResponseError>(error);
    state.refuses_token = refusal && refusal->status == 401;
  }
  return state;
}

// Where a server of this machine would be; empty where that can't be said.
std::string bound_url(const Config& config) {
  const auto bound = local_url_for_bind(config.bind);
  return bound ? *bound + config.base_path : "";
}

// Puts the server of this machine, and whoever looks for it, on the port.
std::string move_command(int port, const Invocation& invocation) {
  const std::string file = text::shell_quoted(invocation.config.file.native());
  std::string command;
  for (const std::string_view name : {"ORVANE_BIND", "ORVANE_SERVER_URL"})
    if (invocation.env.text(name)) command += fmt::format("unset {}; ", name);
  return command +
         fmt::format(R"(sed -i '/^server_url *=/d; s/^bind *=.*/bind = "127.0.0.1:{}"/' {})", port,
                     file);
}

// The next one: it may be taken too, and then the doctor names one more.
std::string other_port_command(const Invocation& invocation) {
  const auto address = split_port(invocation.config.bind);
  const int port = address && address->second < 65535 ? address->second + 1 : usual_port;
  return fmt::format("{} && {} setup", move_command(port, invocation),
                     own_command(invocation.globals, invocation.env));
}

// Why a server can't start with its database; nothing where it can.
std::optional<std::string> damage_of(const std::filesystem::path& data_dir) {
  try {
    inspect_schema_version(data_dir);
  } catch (const StoreError& error) {
    if (error.kind() == StoreError::Kind::damaged) return error.what();
  } catch (const std::exception&) {
    // The server says it in its own words.
  }
  return std::nullopt;
}

void check_silence(Servers& servers, const std::string& url, Findings& findings,
                   const Invocation& invocation) {
  const Config& config = invocation.config;
  const std::string here = bound_url(config);
  if (!here.empty() && here != url && servers.state(here).answers) {
    const std::string file = display_path(config.file);
    return findings.problem(
        "server-elsewhere",
        {{"url", url},
         {"here", here},
         {"command", invocation.env.text("ORVANE_SERVER_URL")
                         ? "unset ORVANE_SERVER_URL"
                         : "sed -i '/^server_url *=/d' " + text::shell_quoted(file)}});
  }
  if (!is_this_machine(config.server_url))
    return findings.problem("remote-server-silent", {{"url", url}});
  if (const auto damage = damage_of(config.data_dir))
    return tell_damage(*damage, config.data_dir / "db", findings, invocation);
  findings.problem(serving_process(config.data_dir) ? "server-outdated" : "server-silent",
                   {{"url", url}, {"command", start_command(invocation)}});
}

}  // namespace

std::string start_command(const Invocation& invocation) {
  const UserService service(invocation.env, 500ms);
  const std::string orvane = own_command(invocation.globals, invocation.env);
  if (service.has_manager() && service.unit() != UserService::Unit::missing)
    return "systemctl --user restart orvane";
  // One that somebody has started by hand has to go first.
  const auto process = serving_process(invocation.config.data_dir);
  const std::string stop = process ? fmt::format("kill {}; sleep 2; ", *process) : "";
  return stop + orvane + (service.has_manager() ? " setup" : " serve --transport http");
}

void tell_damage(const std::string& damage, const std::filesystem::path& database, Findings& findings,
                 const Invocation& invocation) {
  const std::string folder = text::shell_quoted(display_path(database));
  findings.problem("database-damaged",
                   {{"reason", damage},
                    {"command", fmt::format("mv {0} {0}-damaged && {1}", folder,
                                            start_command(invocation))}});
}

void Servers::ask(const std::string& url, const std::string& token) {
  auto& answer = asked_[{url, token}];
  if (!answer.valid())
    answer = std::async(std::launch::async, look_at, url, token, localizer_, end_).share();
}

const ServerState& Servers::state(const std::string& url, const std::string& token) {
  ask(url, token);
  return asked_[{url, token}].get();
}

std::string own_server_url(const Config& config) {
  const ServerTarget own = build_server_target(config.server_url, "", true, config.base_path);
  return own.origin + own.base_path;
}

void check_server(Servers& servers, Diagnosis& diagnosis, Findings& findings,
                  const Invocation& invocation) {
  const Config& config = invocation.config;
  servers.ask(own_server_url(config));
  const std::string here = bound_url(config);
  if (!here.empty()) servers.ask(here);
  if (here.empty() && !config.server_url_explicit)
    return findings.problem(
        "bind-broken", {{"bind", config.bind}, {"command", move_command(usual_port, invocation)}});
  const ServerTarget target = configured_server(invocation, login_patience);
  const std::string url = target.origin + target.base_path;
  const std::string hook_token = read_hook_token(config.data_dir).value_or(target.token);
  servers.ask(url, target.token);
  servers.ask(url, hook_token);

  const ServerState& state = servers.state(url, target.token);
  diagnosis.server_answers = state.answers;
  diagnosis.identity = state.identity;
  const std::string shown = display_server_url(target);
  const bool is_here = is_this_machine(config.server_url);
  if (!state.reason.empty())
    return findings.problem(is_here ? "server-foreign" : "remote-server-foreign",
                            {{"url", shown},
                             {"reason", state.reason},
                             {"config", display_path(config.file)},
                             {"command", other_port_command(invocation)}});
  const auto& token_file = config.auth.bearer_token_file;
  if (is_here && token_file && text::is_blank(config.auth.bearer_token.value_or("")))
    return findings.problem("token-missing", {{"path", display_path(*token_file)}});
  if (!state.answers) return check_silence(servers, url, findings, invocation);
  if (state.refuses_token) {
    const bool is_own = is_here && config.auth.token_from_file;
    if (is_own && !target.by_login && !is_served(config.data_dir)) {
      diagnosis.server_answers = false;  // not ours
      return findings.problem("server-foreign",
                              {{"url", shown},
                               {"reason", "it is an orvane server for another data directory"},
                               {"command", other_port_command(invocation)}});
    }
    return findings.problem(target.by_login ? "login-refused"
                            : is_own        ? "token-changed"
                                            : "token-refused",
                            {{"url", shown}, {"command", start_command(invocation)}});
  }
  if (!servers.state(url, hook_token).refuses_token) return;
  const std::string file = config.auth.bearer_token_file
                               ? text::shell_quoted(display_path(*config.auth.bearer_token_file))
                               : "TOKEN_FILE";
  const std::string agent =
      diagnosis.connected.empty() ? "claude-code" : diagnosis.connected.front();
  findings.problem("hook-token-refused", {{"url", shown}, {"file", file}, {"agent", agent}});
}

}  // namespace orvane::cli
