/*
 * Answers the messages of MCP clients. Each message becomes a Request, whose protocol version is
 * checked before its method is looked at; listing and calling tools then follow the profile that
 * the server or the client's URL chose. Two ways of speaking are served: clients with sessions
 * begin with "initialize", while self-contained requests carry their version and capabilities in
 * each message and get more in each result. A call first works out who is asking, from which
 * session and about which project, and then runs the tool with that context.
 */
#include "mcp/server.h"

#include <algorithm>
#include <fmt/format.h>
#include <fmt/ranges.h>

#include "base/embedded.h"
#include "base/text.h"
#include "core/conversation.h"
#include "mcp/fallback_scope.h"
#include "mcp/schema_flavor.h"
#include "store/projects/projects.h"
#include "store/projects/successor.h"
#include "wiki/errors.h"
#include "wiki/frontmatter.h"

namespace orvane::mcp {
namespace {

// Keep the oldest first: initialize falls back to it. Versions are dates written year first, so
// comparing them as text compares them in time.
constexpr std::string_view versions[] = {"2024-11-05", "2025-03-26", "2025-06-18", "2025-11-25",
                                         "2026-07-28"};
constexpr std::string_view first_self_contained = "2026-07-28";

constexpr std::string_view version_key = "io.modelcontextprotocol/protocolVersion";
constexpr std::string_view client_key = "io.modelcontextprotocol/clientInfo";
constexpr std::string_view capabilities_key = "io.modelcontextprotocol/clientCapabilities";
constexpr std::string_view server_key = "io.modelcontextprotocol/serverInfo";

// What is missing or no object reads as an empty one, so lookups can be chained without checks.
// The empty one is static because a reference to it is returned.
const json::Object& object_of(const json::Value* value) {
  static const json::Object none;
  return value && value->is_object() ? value->get_object() : none;
}
const json::Object& member(const json::Value& value, std::string_view name) {
  return object_of(json::find(value, name));
}

json::Array known_versions() {
  json::Array known;
  for (const std::string_view version : versions) known.push_back(json::Value(version));
  return known;
}

json::Object identity() {
  return {{"name", "orvane"}, {"version", ORVANE_VERSION}};
}
json::Object capabilities() {
  return {{"tools", json::Object()}};
}
// Whether the client has each tool that the line names.
bool fits_profile(std::string_view line, ToolProfile profile) {
  constexpr std::string_view opening = "`memory_";
  // Takes the name from after the opening backtick up to the next one: "Use `memory_query` first"
  // asks about memory_query. A line without such a name fits each profile.
  for (std::size_t at = line.find(opening); at != line.npos; at = line.find(opening, at + 1))
    if (!is_in_profile(profile, line.substr(at + 1, line.find('`', at + 1) - at - 1))) return false;
  return true;
}

std::string instructions(std::optional<ToolProfile> profile) {
  const bool is_full = profile == ToolProfile::full;
  const std::string_view all = text::trim(embedded::text(is_full ? "mcp/instructions.md" : "mcp/instructions_brief.md"));
  // Without a profile the brief text goes out whole, and with the full one the long text does. Any
  // other profile gets the brief text less the lines that name a tool it lacks. A line is dropped
  // as a whole, so advice that should stay must not share one with such a tool.
  if (!profile || is_full) return std::string(all);
  std::vector<std::string_view> lines = text::split(all, '\n');
  std::erase_if(lines, [&](std::string_view line) { return !fits_profile(line, *profile); });
  return fmt::format("{}", fmt::join(lines, "\n"));
}

json::Object initialize(const json::Value& params, Peer& peer, std::optional<ToolProfile> profile) {
  // The name is kept with the peer, because later calls in the session are counted under it.
  peer.introduce(json::text_of(member(params, "clientInfo"), "name"));
  const std::string_view wanted = json::text_of(params, "protocolVersion");
  // A client that wants "2025-06-18" gets just that. One that wants "2026-07-28", which has no
  // sessions, or a version not in the list is offered "2024-11-05".
  return {{"protocolVersion", is_for_sessions(wanted) ? wanted : versions[0]},
          {"capabilities", capabilities()},
          {"serverInfo", identity()},
          {"instructions", instructions(profile)}};
}

json::Object discover(std::optional<ToolProfile> profile) {
  return {{"supportedVersions", known_versions()},
          {"capabilities", capabilities()},
          {"instructions", instructions(profile)}};
}

json::Object answer_with(std::string_view text, bool is_error) {
  return {{"content", json::Array{{{"type", "text"}, {"text", text}}}}, {"isError", is_error}};
}

// Some agents say in each call which of their sessions it comes from.
std::string_view session_in(const json::Value& params) {
  const json::Value* meta = json::find(params, "_meta");
  if (!meta) return {};
  const json::Value* turn = json::find(*meta, "x-codex-turn-metadata");
  // The first that is not blank counts, so the order matters. The result points into the message
  // and must not outlive it.
  for (const std::string_view session :
       {json::text_of(*meta, "ai.opencode/sessionID"),
        turn ? json::text_of(*turn, "session_id") : std::string_view(),
        json::text_of(*meta, "sessionId")})  // Codex, for a subagent its parent's
    if (!text::is_blank(session)) return text::trim(session);
  return {};
}

void refuse_unknown(std::string_view version) {
  if (std::ranges::count(versions, version) > 0) return;
  // Sends the list along, so that the client can pick another version and ask again.
  throw Error(Error::unsupported_version, "Unsupported protocol version",
              {{"supported", known_versions()}, {"requested", version}}, 400);
}

}  // namespace

struct Server::Request : mcp::Request {
  Peer& peer;
  const http::Request* http;
  const json::Object& meta = member(params, "_meta");
  // Worked out from the message and from `http`, which must therefore be declared above it:
  // members are initialized in the order of their declaration.
  bool is_self_contained = speaks_for_itself(message, http);

  std::string_view query() const {
    return http ? std::string_view(http->query) : std::string_view();
  }
  std::optional<std::string_view> header(std::string_view name) const {
    return http ? http->headers.find_text(name) : std::nullopt;
  }
  // Refuses what does not say all that it must, or says it differently in HTTP's headers.
  void check() const;
  // Under which name the caller's use of the tools is counted.
  std::string client(const Caller& caller) const;
};

bool is_for_sessions(std::string_view version) {
  // The comparison alone would let any early text through, such as "2020-01-01", so the version
  // must be a known one as well.
  return std::ranges::count(versions, version) > 0 && version < first_self_contained;
}

bool speaks_for_itself(const json::Value& message, const http::Request* request) {
  const auto version = request ? request->headers.find_text("mcp-protocol-version") : std::nullopt;
  // One of the three signs is enough. A header with a later, unknown version such as "2027-01-01"
  // counts too, so check() deals with it, and a bare server/discover is told there which fields it
  // lacks.
  return (version && *version >= first_self_contained) ||
         json::text_of(message, "method") == "server/discover" ||
         member(member(message, "params"), "_meta").contains(version_key);
}

http::Headers headers_for(const json::Value& message) {
  // The message must have "params", since at() throws without them. The headers are those that
  // check() compares with the message, so change both together.
  const json::Value& params = message.at("params");
  const std::string_view method = json::text_of(message, "method");
  http::Headers headers;
  headers.add("MCP-Protocol-Version", json::text_of(member(params, "_meta"), version_key));
  headers.add("Mcp-Method", method);
  if (method == "tools/call") headers.add("Mcp-Name", json::text_of(params, "name"));
  return headers;
}

void Server::Request::check() const {
  // Collects all that is wrong first, so the client hears of it in one answer.
  std::vector<std::string_view> missing;
  const json::Value* version = meta.if_contains(version_key);
  const json::Value* client = meta.if_contains(client_key);
  const json::Value* client_capabilities = meta.if_contains(capabilities_key);
  if (!version || !version->is_string()) missing.push_back(version_key);
  // The client need not say who it is, but if it does, it must be an object.
  if (client && !client->is_object()) missing.push_back(client_key);
  if (!client_capabilities || !client_capabilities->is_object())
    missing.push_back(capabilities_key);
  if (!missing.empty()) {
    throw Error(Error::invalid_params,
                fmt::format("request _meta is missing or has malformed required fields: {}",
                            fmt::join(missing, ", ")),
                {}, 400);
  }

  // Must come after the fields are checked: only then is the version known to be there and to be a
  // string. Requests that did not come over HTTP have no headers to compare.
  if (http) {
    const auto expect = [&](std::string_view name, std::string_view value) {
      if (header(name) == value) return;
      throw Error(Error::header_mismatch,
                  fmt::format("the header {} does not say '{}'", name, value), {}, 400);
    };
    expect("MCP-Protocol-Version", version->get_string());
    expect("Mcp-Method", method);
    if (method == "tools/call") expect("Mcp-Name", json::text_of(params, "name"));
  }
  refuse_unknown(version->get_string());
}

std::string Server::Request::client(const Caller& caller) const {
  // In order of preference: the name given at "initialize", the one in this request, and the agent
  // that the caller is known as. The first that yields a label is used.
  const std::string names[] = {
      peer.name(), std::string(json::text_of(object_of(meta.if_contains(client_key)), "name")),
      caller.actor.agent.value_or("")};
  for (const std::string& name : names)
    if (std::string label = client_label(name); !label.empty()) return label;
  return "unknown";
}

Server::Server(const Services& services, std::optional<ToolProfile> chosen)
    : services_(services),
      chosen_(chosen),
      tools_(all_tools()),
      calls_(services.store),
      notes_(services.store, services.config.retrieval) {}

Reply Server::receive(const json::Value& message, Peer& peer, const std::stop_token& gone,
                      const http::Request* http) {
  return mcp::receive(message, peer, gone, [&](const mcp::Request& received) {
    const Request request{received, peer, http};
    json::Object result = answer(request);
    // Clients with sessions get the bare result.
    if (request.is_self_contained) {
      result["resultType"] = "complete";
      result["_meta"] = json::Object{{server_key, identity()}};
      if (request.method == "server/discover" || request.method.ends_with("/list")) {
        // For five minutes: an upgraded server has more to show.
        result["ttlMs"] = 300'000;
        // What is listed depends on the profile and the flavour in the client's URL, so it is not
        // one answer for everybody.
        result["cacheScope"] = "private";
      }
    }
    return result;
  });
}

json::Object Server::answer(const Request& request) {
  const std::string_view method = request.method;
  // Self-contained requests are checked in full. Others need not name a version in a header, but
  // one that they name must be known.
  if (request.is_self_contained)
    request.check();
  else if (const auto version = request.header("mcp-protocol-version"))
    refuse_unknown(*version);
  if (method == "tools/list") return list_tools(request);
  if (method == "tools/call") return call_tool(request);
  if (method == "server/discover") return discover(profile_for(request));
  // "initialize" and "ping" belong to sessions. In a self-contained request they fall through to
  // the error at the end.
  if (method == "initialize" && !request.is_self_contained)
    return initialize(request.params, request.peer, profile_for(request));
  if (method == "ping" && !request.is_self_contained) return {};
  // Some clients ask for everything that there could be, whatever the server says that it has.
  if (method == "prompts/list") return {{"prompts", json::Array()}};
  if (method == "resources/list") return {{"resources", json::Array()}};
  if (method == "resources/templates/list") return {{"resourceTemplates", json::Array()}};
  if (method == "completion/complete") return {{"completion", {{"values", json::Array()}}}};
  // Clients with sessions find the error in the body of an ordinary HTTP answer, the others also
  // by the status.
  throw Error(Error::method_not_found, std::string(method), {},
              request.is_self_contained ? 404 : 200);
}

// --- Tools ---------------------------------------------------------------------------------------

// Nothing for whoever wants all tools in few words.
std::optional<ToolProfile> Server::profile_for(const Request& request) const {
  // Of two profiles the later in the enum wins, so a URL cannot go below what the server was
  // started with.
  return std::max(chosen_, profile_of(request.query()));  // nothing is less than anything
}

json::Object Server::list_tools(const Request& request) const {
  const auto profile = profile_for(request);
  SchemaFlavor flavor = flavor_of(request.query());
  // Raises the flavour at most to this: a client that asked for Moonshot or Gemini keeps that. The
  // setting for Gemini below overrides whatever was asked for.
  if (services_.config.strip_root_combinators) flavor = std::max(flavor, SchemaFlavor::bedrock);
  if (services_.config.gemini_safe_schemas) flavor = SchemaFlavor::gemini;

  json::Array listed;
  for (const Tool& tool : tools_) {
    if (profile && !is_in_profile(*profile, tool.name())) continue;
    // An empty profile does not equal the full one, so whoever has no profile gets all tools with
    // their brief definitions.
    json::Object definition =
        profile == ToolProfile::full ? tool.definition() : tool.brief_definition();
    json::Value& schema = definition["inputSchema"];
    // The schema is a reference into the definition, so it must be rewritten before the definition
    // is moved into the list.
    schema = in_flavor(std::move(schema.get_object()), flavor);
    listed.push_back(std::move(definition));
  }
  return {{"tools", std::move(listed)}};
}

json::Object Server::call_tool(const Request& request) {
  const std::string_view name = json::text_of(request.params, "name");
  const auto profile = profile_for(request);
  // Comes before the tool is looked up, so with a profile a name that is no tool at all can end
  // here, too.
  if (profile && !is_in_profile(*profile, name)) {
    throw Error(Error::invalid_params,
                fmt::format("tool '{}' is not enabled in MCP tool profile '{}'", name,
                            record::name(*profile)));
  }
  ToolContext context = context_of(request);
  // Has a name so that it lasts until the tool has run; a temporary would end on this line.
  const Conversation conversation(context.key.actor, context.key.session);
  const auto tool = std::ranges::find(tools_, name, &Tool::name);
  services_.active_projects.has_called();
  // Counted before an unknown tool is refused, so those calls count as well, as ones that do not
  // only read.
  calls_.count(request.client(context.caller), tool != tools_.end() && tool->reads_only());
  if (tool == tools_.end()) throw Error(Error::invalid_params, "tool not found");

  const json::Value* given = json::find(request.params, "arguments");
  // Missing arguments and null both mean none. This is a copy, since the project may be filled in
  // below.
  json::Value arguments = given && !given->is_null() ? *given : json::Object();
  // Before anything is filled in or run, so help needs no valid arguments.
  if (asks_for_help(arguments)) return answer_with(json::write_pretty(tool->definition()), false);
  // An agent that works nowhere yet is asked about the checkout that its bridge was started in.
  const bool works_nowhere =
      !context.key.session.empty() && context.active.source != ScopeSource::session;
  const bool has_launch = request.http && takes_scope(tool->definition());
  // Must come before find_launch_project, which reads the place from the arguments as they are
  // after this step.
  if (has_launch && works_nowhere) add_missing_scope(arguments, *request.http);
  try {
    // Inside the try, so a failure to find the project is reported just as one from the tool would
    // be.
    if (has_launch) find_launch_project(arguments, context, *request.http);
    const Timer timer([&](auto time) {
      if (name == "memory_query") calls_.count_query(time);
    });
    return answer_with(json::write_pretty(tool->run(arguments, context)), false);
  } catch (const BadArguments& error) {
    // A result marked as an error rather than a protocol error: the text goes back as the tool's
    // answer, where the model can read it and correct its call.
    return answer_with(error.what(), true);
  } catch (const ScopeError& error) {
    throw refusal_of(error, context);
  } catch (const FrontmatterError& error) {  // somebody has to mend the file first
    throw Error(Error::invalid_request, error.what());
  } catch (const WikiError& error) {  // the same, for a link in a file's place
    // Other kinds go on unchanged to whoever called.
    if (error.kind() != WikiError::Kind::confinement) throw;
    throw Error(Error::invalid_request, error.what());
  }
}

void Server::find_launch_project(json::Value& arguments, ToolContext& context,
                                 const http::Request& request) const {
  const auto place = launch_place(arguments, request);
  // Without a place, or on a server that cannot find projects by one, the arguments stay as they
  // are.
  if (!place || !services_.project_at) return;
  const scope::Names project = services_.project_at(*place, context.caller);
  json::Object& named = arguments.get_object();
  // Replaces a workspace and project that the arguments may already have, so the tool works on the
  // project found at that place.
  named["workspace"] = *project.workspace;
  named["project"] = *project.project;
  context.beginning = project.beginning;
}

ToolContext Server::context_of(const Request& request) {
  // Whoever starts the program on the data directory to speak to it directly owns what is in there.
  Caller caller = request.http ? caller_of(*request.http) : services_.auth.root();

  // The agent's own session, as its bridge or a proxy tells it, else the agent itself. The
  // transport's comes last: some clients share one among all of their agent's sessions.
  std::optional<std::string>& own_session = caller.actor.session_id;
  // What the request's caller already has comes first. Since this is a reference, a session found
  // in the message is also set in the caller that the tool sees.
  if (!own_session)
    if (const auto told = session_in(request.params); !told.empty()) own_session = told;
  // The transport's session goes into the key alone and is not set in the caller as the agent's
  // own. With none at all it is empty, and call_tool then does not take the agent for one that
  // works nowhere.
  const std::string session(own_session ? *own_session
                                        : request.header("mcp-session-id").value_or(""));
  const CallerKey key{caller.actor.identity_key().value_or(""), session};

  const Viewer viewer = services_.auth.viewer_of(caller);
  const auto may_read = [&](const Scope& scope) {
    // An unrestricted viewer passes without a look at the database, even for a project that is
    // gone. For others the project must still exist and nothing may deny them reading it.
    return viewer.is_unrestricted || services_.store.read([&](db::Connection& db) {
      return projects::get(db, scope.project) && !access::denial(db, viewer, scope.project, Access::read);
    });
  };
  ActiveProject active = services_.active_projects.of(key, ActiveProjects::Clock::now(), may_read);
  // It may have moved since, perhaps on another machine that shares the wiki.
  active.scope = services_.store.read([&](db::Connection& db) { return projects::present_place(db, active.scope); });
  return {services_,
          caller,
          key,
          viewer,
          active,
          request.stop,
          notes_};
}

}  // namespace orvane::mcp
