/*
 * Relays MCP messages between an agent on standard input and output and the memory server. The
 * startup order matters: the arguments are checked and the headers collected, then the server is
 * connected, and only then is the agent's transport opened. From there on, requests go through
 * Bridge, which answers some itself, limits tools to a profile and may add a default project. An
 * optional thread passes on inbox notices through the same transport. The main thread sleeps until
 * the agent's input ends, then lets pending answers finish.
 */
#include "cli/commands/mcp_bridge.h"

#include <algorithm>
#include <fmt/format.h>
#include <semaphore>

#include "base/child_process.h"
#include "base/error.h"
#include "base/files.h"
#include "base/terminal.h"
#include "base/text.h"
#include "cli/checkout/checkout.h"
#include "cli/checkout/event_project.h"
#include "cli/hook/agent_event.h"
#include "cli/line/invocation.h"
#include "cli/server/client.h"
#include "cli/server/inbox_channel.h"
#include "cli/server/mcp_connection.h"
#include "cli/settings/config.h"
#include "core/agents/agent.h"
#include "mcp/server.h"
#include "mcp/stdio_transport.h"

namespace orvane::cli {
namespace {

using mcp::ToolProfile;
using namespace std::chrono_literals;

// Who starts the bridge, and tells it the session in a variable.
enum class BridgeAgent { claude_code, muse, pi };
const record::Names& names_of(BridgeAgent) {
  using enum BridgeAgent;
  static const record::Names names(
      "BridgeAgent",
      {{claude_code, "claude-code"}, {muse, "muse", {"muse-code", "musecode"}}, {pi, "pi"}});
  return names;
}

enum class Channel { inbox };
const record::Names& names_of(Channel) {
  static const record::Names names(
      "BridgeChannel", {{Channel::inbox, "inbox", {},
                         "Count-only pending-inbox notices as `notifications/claude/channel`"}});
  return names;
}

// A blank `server_url` means the configured address. Without a profile the URL gets no profile
// parameter, and the bridge itself filters with the full profile.
struct McpBridgeArgs {
  std::string server_url;
  bool no_session_id = false;
  BridgeAgent agent = BridgeAgent::claude_code;
  std::optional<ToolProfile> profile;
  std::optional<Channel> channel;
};

// --- What the server is told ---------------------------------------------------------------------

constexpr std::string_view session_header = "x-memory-actor-session-id";

// The agent's enum value is the index into this table: `muse` is 1 and takes the second row. The
// rows must stay in the order of BridgeAgent, and a new agent needs a row here too.
std::string session_id(BridgeAgent agent, const ProcessEnv& env) {
  static constexpr std::pair<const char*, const char*> all[] = {
      {"CLAUDE_CODE_SESSION_ID", "Claude Code"}, {"MUSE_SESSION_ID", "Muse Code"}, {"PI_SESSION_ID", "Pi"}};
  const auto& [variable, product] = all[static_cast<std::size_t>(agent)];
  const auto id = env.text(variable);
  if (!id) {
    throw std::runtime_error(fmt::format(
        "{} is missing; this session-aware bridge must be launched by {} as an stdio MCP server "
        "(other clients register it with `--no-session-id`)",
        variable, product));
  }
  // The id is sent as a header value, so an unfit one is refused at startup and not on a later
  // request.
  if (!http::is_header_value(*id))
    throw std::runtime_error(
        "the session id contains characters that are invalid in an HTTP header");
  return *id;
}

// Claude Code keeps its tools when its user begins a new session with /clear. Which one it is by now
// stands in a file.
void follow_session(http::Headers& headers, const std::filesystem::path& file) {
  // Where the file is missing, isn't JSON or holds no usable id, the header keeps the session it
  // had. A usable id replaces the old value and isn't added beside it.
  const auto text = files::read_if_exists(file);
  const json::Value process = json::parse_or_null(text.value_or(""));
  const std::string_view session = json::text_of(process, "sessionId");
  if (!session.empty() && http::is_header_value(session)) headers.set(session_header, session);
}

Url upstream_url(const McpBridgeArgs& args, const Invocation& invocation) {
  Url url = mcp_endpoint(text::is_blank(args.server_url) ? configured_address(invocation.config).url()
                                                         : args.server_url);
  const std::string profile = args.profile ? fmt::format("profile={}", record::name(*args.profile)) : "";
  // The parameter is appended only if the same one isn't there yet. For `profile=p`, an empty
  // query becomes `profile=p`, `a=1` becomes `a=1&profile=p`, and `a=1&profile=p` stays as it is.
  if (!profile.empty() && !std::ranges::count(text::split(url.query, '&'), profile))
    url.query += (url.query.empty() ? "" : "&") + profile;
  return url;
}

// --- Between the agent and the server ------------------------------------------------------------

class Bridge {
 public:
  // `description` is what the server says of itself.
  Bridge(mcp::Client& server, json::Object description, ToolProfile profile,
         std::optional<ProjectNames> project)
      : server_(server),
        description_(std::move(description)),
        profile_(profile),
        default_project_(server, std::move(project)) {}

  // `initialize` and `ping` are answered here only if the message does not speak for itself;
  // otherwise they go to the server like the rest. Calls are checked and completed before they are
  // sent, while tool lists are filtered after they come back.
  json::Object answer(const mcp::Request& request) {
    if (!mcp::speaks_for_itself(request.message)) {
      if (request.method == "initialize") return introduction_for(request.params);
      // It is about the bridge: an agent would part for good with one that does not answer.
      if (request.method == "ping") return {};
    }
    try {
      if (request.method == "tools/call") return call_tool(request);
      json::Object result = server_.request(request.method, request.params, request.stop);
      if (request.method == "tools/list") hide_tools(result);
      return result;
    } catch (const mcp::Error&) {
      // An mcp::Error already has a code for the agent, be it from the server or from call_tool(),
      // and passes unchanged. Everything else becomes an internal error with its description.
      throw;
    } catch (const std::exception& error) {
      throw mcp::Error(mcp::Error::internal, "upstream MCP request failed: " + describe(error));
    }
  }

 private:
  json::Object introduction_for(const json::Value& agent) const {
    json::Object introduction = description_;
    const std::string_view version = json::text_of(agent, "protocolVersion");
    // The agent gets back the protocol version it asked for if that is one for sessions. Otherwise
    // the version in the server's description stands.
    if (mcp::is_for_sessions(version)) introduction["protocolVersion"] = version;
    return introduction;
  }

  json::Object call_tool(const mcp::Request& request) {
    const std::string_view tool = json::text_of(request.params, "name");
    // Hiding a tool from the list doesn't keep an agent from calling it by name, so the profile is
    // tested again here, before anything reaches the server.
    if (!mcp::is_in_profile(profile_, tool)) {
      throw mcp::Error(mcp::Error::invalid_params,
                       fmt::format("tool '{}' is not enabled in MCP tool profile '{}'", tool,
                                   record::name(profile_)));
    }
    // The request is const, so the default project is added to a copy of its parameters.
    json::Value call = request.params;
    default_project_.add_to(call);
    return server_.request(request.method, call, request.stop);
  }

  void hide_tools(json::Object& result) const {
    json::Value* tools = result.if_contains("tools");
    // A result without an array of tools is handed on untouched. Otherwise only `tools` is
    // replaced, and the other fields of the result stay.
    if (!tools || !tools->is_array()) return;
    json::Array shown;
    for (json::Value& tool : tools->get_array())
      if (mcp::is_in_profile(profile_, json::text_of(tool, "name")))
        shown.push_back(std::move(tool));
    *tools = std::move(shown);
  }

  // Held by reference: the client has to outlive the bridge, which is why run_bridge() declares it
  // first.
  mcp::Client& server_;
  const json::Object description_;
  const ToolProfile profile_;
  DefaultProject default_project_;
};

// What hooks say of the project that the bridge was started in.
std::string hook_query(const ProcessEnv& env) {
  const auto directory = working_directory(env);
  return directory ? project_query(*directory, find_event_project(*directory, {}, env)) + run_query(env) : "";
}

int run_bridge(const McpBridgeArgs& args, Invocation& invocation) {
  // Notices are addressed by session id, so the channel can't work without one.
  if (args.channel && (args.no_session_id || args.agent != BridgeAgent::claude_code)) {
    throw std::runtime_error(
        "--channel inbox needs a session-aware Claude Code bridge: keep --agent claude-code and "
        "omit --no-session-id");
  }
  http::Headers headers;
  std::string session;
  if (!args.no_session_id) {
    session = session_id(args.agent, invocation.env);
    headers.add(session_header, session);
  }
  const Url url = upstream_url(args, invocation);
  const Credential credential =
      credential_for(url.text(), Sender::agent, invocation.config, invocation.env);
  const mcp::Client::Update identify = say_who_asks(credential);
  std::optional<ProjectNames> project = launch_project(invocation, !args.no_session_id);
  std::optional<http::Client::Request> notices;
  // The headers are copied here, before the launch project is added to them. The notice request
  // thus carries the project in its query only.
  if (args.channel) {
    const std::string query = project ? hook_query(invocation.env) : "";
    notices = {.url = inbox_channel::notice_url(url, session, query),
               .headers = headers,
               .timeout = 2s};
  }
  // The headers must be filled before the reset below, which leaves nothing to tell. With
  // `--no-session-id` the project is kept and becomes the default that Bridge adds to calls.
  if (project) say_launch_project(headers, *project, invocation.env);
  // The server knows where a session works now, and takes that only where it does not.
  if (!args.no_session_id) project.reset();

  const bool follows = !args.no_session_id && args.agent == BridgeAgent::claude_code;
  // The file is named after the process that started the bridge: for parent process 4711 it is
  // `sessions/4711.json`.
  const std::filesystem::path session_file =
      claude_code_home.path(invocation.env) / "sessions" / fmt::format("{}.json", parent_process());
  // Both the client and the inbox thread get this function, so notices follow a changed session
  // too. It refers to `session_file` and `identify`, which must outlive both users.
  const mcp::Client::Update update = [&, follows](http::Headers& current) {
    if (follows) follow_session(current, session_file);
    identify(current);
  };
  mcp::Client server(url, headers, update, renewal_of(credential));
  // Connecting comes before the agent's transport exists, so a failure ends the command before any
  // message of the agent is taken. The result is also what Bridge later introduces itself with.
  json::Object description =
      connect(server, url, "connecting the MCP bridge to", credential, invocation.localizer);
  // The channel has to be announced before the description is moved into the bridge, as the agent
  // learns of it from the answer to `initialize`.
  if (notices) inbox_channel::announce(description);
  Bridge bridge(server, std::move(description), args.profile.value_or(ToolProfile::full),
                std::move(project));
  // Declared before the transport, whose second callback releases it, so that it is still there
  // for as long as the callback may run.
  std::binary_semaphore ended(0);
  mcp::StdioTransport agent(
      [&](const json::Value& message, mcp::Peer& client, const std::stop_token& gone) {
        return mcp::receive(message, client, gone,
                            [&](const mcp::Request& request) { return bridge.answer(request); });
      },
      [&] { ended.release(); });
  // Declared after `agent` and so destroyed before it: the jthread stops and joins while the
  // transport that its callback uses still exists.
  std::jthread inbox;
  if (notices) {
    inbox = inbox_channel::run(*std::move(notices), [&](const json::Value& notification) {
      // Nothing is sent until a client has used the transport, so no notice comes ahead of the
      // agent's first message.
      if (agent.was_used()) agent.send(notification);
      return agent.was_used();
    }, update);
  }
  ended.acquire();
  // Input that ends without any client is an error and not a quiet success, so that a bridge
  // started by hand or wrongly set up is noticed.
  if (!agent.was_used()) {
    throw std::runtime_error(
        "starting session-aware stdio MCP bridge: standard input ended before an MCP client "
        "connected");
  }
  // Whoever only writes into a pipe still reads what comes back.
  agent.drain(5s);
  // This must follow the wait: cancelling first would cut off the very answers that drain() gives
  // time to.
  agent.cancel();
  return 0;
}

}  // namespace

Command mcp_bridge_command() {
  return Command::of<McpBridgeArgs>(
             "mcp-bridge", run_bridge,
             {
                 option<&McpBridgeArgs::server_url>("server_url"),
                 flag<&McpBridgeArgs::no_session_id>("no_session_id"),
                 option<&McpBridgeArgs::agent>("agent"),
                 option<&McpBridgeArgs::profile>("profile").alias("--tool-profile"),
                 option<&McpBridgeArgs::channel>("channel"),
             })
      .hidden();
}

}  // namespace orvane::cli
