/*
 * Feeds literal JSON messages to a server and checks the text it writes back, as a whole for small
 * protocol answers and by substring for longer ones. The cases go from message framing and version
 * agreement through tool profiles to call counts and the choice of a project. A message comes
 * either with no carrier or with an HTTP request whose query, headers and attached caller
 * influence the answer. Peer, store and active projects last for a whole test, so the order of the
 * steps within it matters.
 */
#include "mcp/server.h"

#include <gmock/gmock.h>

#include "mcp/test_server.h"

namespace orvane::mcp {
namespace {

using testing::HasSubstr;

struct McpServerTest : testing::Test, TestServer {
  Peer peer;

  // A reply without a message becomes the empty string, so silence can be compared like an answer.
  // The empty stop token can't fire, so no call here is cut short.
  std::string ask(std::string_view message, const http::Request* request = nullptr) {
    const Reply reply = server.receive(json::parse(message), peer, {}, request);
    return reply.message ? json::write(*reply.message) : "";
  }
};

TEST_F(McpServerTest, AnswersByTheProtocol) {
  // Silence is right for notifications and for results sent to the server. A batch is answered by
  // an array without the silent entries, so three messages give two answers, but an empty batch
  // gets one plain error object. An unknown tool is a protocol error, while bad arguments to a
  // known one come back as a result with `isError`.
  const struct {
    const char *message, *answer;
  } cases[] = {
      {R"({"jsonrpc":"2.0","id":"a","method":"ping"})",
       R"({"jsonrpc":"2.0","id":"a","result":{}})"},
      {R"({"jsonrpc":"2.0","method":"notifications/initialized"})", ""},
      {R"({"jsonrpc":"2.0","id":1,"result":{}})", ""},
      {R"({"id":1,"method":"prompts/list"})",
       R"({"jsonrpc":"2.0","id":1,"result":{"prompts":[]}})"},
      {R"({"id":1,"method":"prompts/get"})",
       R"({"jsonrpc":"2.0","id":1,"error":{"code":-32601,"message":"prompts/get"}})"},
      {R"({"id":null,"method":"ping"})",
       R"({"jsonrpc":"2.0","id":null,"error":{"code":-32600,"message":"Invalid Request"}})"},
      {"[]", R"({"jsonrpc":"2.0","id":null,"error":{"code":-32600,"message":"Invalid Request"}})"},
      {R"([{"id":1,"method":"ping"},{"method":"notifications/initialized"},{"id":2,"method":"ping"}])",
       R"([{"jsonrpc":"2.0","id":1,"result":{}},{"jsonrpc":"2.0","id":2,"result":{}}])"},
      {R"({"id":1,"method":"tools/call","params":{"name":"nothing"}})",
       R"({"jsonrpc":"2.0","id":1,"error":{"code":-32602,"message":"tool not found"}})"},
      {R"({"id":1,"method":"tools/call","params":{"name":"memory_status","arguments":{"project":5}}})",
       R"({"jsonrpc":"2.0","id":1,"result":{"content":[{"type":"text","text":)"
       R"-("failed to deserialize parameters: invalid type: integer `5`, expected a string (at `project`)"}],"isError":true}})-"},
  };
  for (const auto& [message, answer] : cases) EXPECT_EQ(ask(message), answer) << message;
}

TEST_F(McpServerTest, AgreesOnAVersion) {
  // 2026-07-28 is a version the server speaks, yet `initialize` can't agree on it, so it falls
  // back to 2024-11-05 just as the unknown 1999-01-01 does.
  const struct {
    const char *wanted, *agreed;
  } cases[] = {
      {"2025-11-25", "2025-11-25"}, {"2026-07-28", "2024-11-05"}, {"1999-01-01", "2024-11-05"}};
  for (const auto& [wanted, agreed] : cases) {
    const std::string answer = ask(fmt::format(
        R"({{"id":1,"method":"initialize","params":{{"protocolVersion":"{}","clientInfo":{{"name":"x"}}}}}})",
        wanted));
    EXPECT_THAT(answer, HasSubstr(fmt::format(
                            R"("protocolVersion":"{}","capabilities":{{"tools":{{}}}})", agreed)));
    EXPECT_THAT(answer, HasSubstr("Long-term memory for the current project."));
  }
  // The name came from `clientInfo` and stays in the peer after the answer.
  EXPECT_EQ(peer.name(), "x");
}

TEST_F(McpServerTest, TakesLittleOfAModelsWindow) {
  // Adds the bytes of the whole `initialize` answer to those of the tools' descriptions and
  // schemas; tool names and the JSON around them don't count.
  const auto size_of_lists = [&](const http::Request* carrier) {
    std::size_t size = ask(R"({"id":1,"method":"initialize"})", carrier).size();
    const json::Value list = json::parse(ask(R"({"id":1,"method":"tools/list"})", carrier));
    for (const json::Value& tool : list.at("result").at("tools").as_array())
      size += json::text_of(tool, "description").size() + json::write(tool.at("inputSchema")).size();
    return size;
  };
  EXPECT_LT(size_of_lists(nullptr), 15'000u);
  http::Request request{.query = "profile=full"};
  request.attach(Caller());
  EXPECT_GT(size_of_lists(&request), 80'000u);
  // The call has neither path nor body: `help` alone is enough to get the guidance as text.
  EXPECT_THAT(ask(R"({"id":1,"method":"tools/call","params":{"name":"memory_write_page",)"
                  R"("arguments":{"help":true}}})"),
              HasSubstr("**Session evidence:**"));
}

// From 2026-07-28 on.
TEST_F(McpServerTest, ChecksRequestsThatSpeakForThemselves) {
  // `rest` lands inside `_meta`, right behind the version, so it must be empty or start with a
  // comma.
  const auto request = [](std::string_view method, std::string_view version,
                          std::string_view rest) {
    return fmt::format(
        R"({{"id":1,"method":"{}","params":{{"_meta":{{"io.modelcontextprotocol/protocolVersion":"{}"{}}}}}}})",
        method, version, rest);
  };
  const std::string_view complete = R"(,"io.modelcontextprotocol/clientCapabilities":{})";
  EXPECT_THAT(ask(request("server/discover", "2026-07-28", complete)),
              HasSubstr(R"("resultType":"complete")"));
  // `ping` is answered in the older generation but is an unknown method here.
  EXPECT_THAT(ask(request("ping", "2026-07-28", complete)),
              HasSubstr(R"("code":-32601,"message":"ping")"));
  // The same `ping` now fails for its `_meta` and not as an unknown method, which shows that the
  // fields are checked first.
  EXPECT_THAT(ask(request("ping", "2026-07-28", "")),
              HasSubstr("request _meta is missing or has malformed required fields: "
                        "io.modelcontextprotocol/clientCapabilities"));
  EXPECT_THAT(ask(request("ping", "2999-01-01", complete)),
              HasSubstr(R"("requested":"2999-01-01")"));

  // Over HTTP the headers must agree with the body. The carrier keeps announcing `tools/list`, so
  // the `ping` sent with it gets -32020 before its method is looked at.
  http::Request carrier;
  carrier.attach(Caller());
  carrier.headers.add("mcp-protocol-version", "2026-07-28");
  carrier.headers.add("mcp-method", "tools/list");
  EXPECT_THAT(ask(request("tools/list", "2026-07-28", complete), &carrier),
              HasSubstr("memory_status"));
  EXPECT_THAT(ask(request("ping", "2026-07-28", complete), &carrier),
              HasSubstr(R"("code":-32020)"));
}

TEST_F(McpServerTest, ShowsOnlyTheToolsOfTheProfile) {
  const char* list = R"({"id":1,"method":"tools/list"})";
  const char* call = R"({"id":1,"method":"tools/call","params":{"name":"memory_status"}})";
  http::Request request;
  request.attach(Caller());
  EXPECT_THAT(ask(list, &request), HasSubstr("memory_status"));
  // A repeated parameter must not widen the choice: full followed by core still gives core.
  for (const char* query : {"profile=core", "profile=full&profile=core"}) {
    request.query = query;
    // The introduction must not point to a tool that the profile hides.
    EXPECT_THAT(ask(R"({"id":1,"method":"initialize"})", &request), testing::Not(HasSubstr("memory_read_session_observations")));
    // Matching the `name` member keeps a mention in another tool's description from counting as a
    // listed tool.
    EXPECT_THAT(ask(list, &request), HasSubstr(R"("name":"memory_query")"));
    EXPECT_THAT(ask(list, &request), testing::Not(HasSubstr(R"("name":"memory_status")")));
    // Leaving a tool out of the list is not enough; a client that knows its name is refused too.
    EXPECT_THAT(ask(call, &request),
                HasSubstr("tool 'memory_status' is not enabled in MCP tool profile 'core'"));
  }
  // A parameter without a value is an unknown profile with an empty name, not the default, and
  // case matters: `Core` is not `core`.
  for (const auto& [query, named] :
       std::map<std::string, std::string>{{"profile", ""}, {"profile=Core", "Core"}}) {
    request.query = query;
    EXPECT_THAT(
        ask(list, &request),
        HasSubstr(fmt::format("unknown MCP tool profile '{}': expected 'full' or 'core'", named)));
  }
}

TEST_F(McpServerTest, CountsCallsByClient) {
  const char* call = R"({"id":1,"method":"tools/call","params":{"name":"memory_status"}})";
  ask(call);
  // Runs of blanks, including the no-break space (C2 A0) and the line break, shrink to one space
  // and the ends are trimmed, giving "Alpha Beta".
  peer.introduce("  Alpha\xC2\xA0 \nBeta\t");
  ask(call);
  // A tool that doesn't exist is counted as well, as a write, hence "Alpha Beta 1 1". The call
  // made before the introduction stays with "unknown".
  ask(R"({"id":1,"method":"tools/call","params":{"name":"nothing"}})");
  // The rows below are read from the table, so the counts must be saved first.
  server.save_counts();
  const auto rows = store.read([](db::Connection& db) {
    return db.all<std::string>(
        "SELECT client || ' ' || reads || ' ' || writes FROM client_activity ORDER BY client");
  });
  EXPECT_THAT(rows, testing::ElementsAre("Alpha Beta 1 1", "unknown 1 0"));
}

TEST_F(McpServerTest, AgentsSayWhichOfTheirSessionsCalls) {
  // Ties the session to a project other than the default scratch; otherwise the answers couldn't
  // show whether the session was recognized.
  active_projects.works_in({.session = "s1"}, add_project("api"), false);
  // Three places where a client may put its session id: a padded string, a member of a nested
  // object and a plain key.
  const char* told[] = {R"("ai.opencode/sessionID":" s1 ")",
                        R"("x-codex-turn-metadata":{"session_id":"s1"})", R"("sessionId":"s1")"};
  for (const char* meta : told) {
    const std::string call = fmt::format(
        R"({{"id":1,"method":"tools/call","params":{{"name":"memory_status","_meta":{{{}}}}}}})",
        meta);
    // The tool's JSON travels as a string inside the answer, so its quotes arrive with
    // backslashes.
    EXPECT_THAT(ask(call), HasSubstr(R"(\"project\": \"api\")")) << meta;
  }
}

TEST_F(McpServerTest, KnowsWhichProjectACallIsAbout) {
  const json::Object arguments = {{"workspace", "default"}, {"project", "api"}};
  EXPECT_EQ(call("memory_status", arguments),
            "project 'api' not found in workspace 'default'. There are (workspace/project, the latest first): default/scratch");
  add_project("api");

  http::Request request;
  request.attach(Caller{.actor = {.session_id = "s1"}});
  // Names no project in the call, so the server has to choose. The result's text is JSON itself
  // and is parsed a second time to reach `scope`.
  const auto resolved = [&] {
    const std::string answer =
        ask(R"({"id":1,"method":"tools/call","params":{"name":"memory_status"}})", &request);
    const json::Value text = json::parse(answer).at("result").at("content").at(0).at("text");
    const json::Value scope = json::parse(text.as_string()).at("scope");
    return fmt::format("{} by {}", json::text_of(scope, "project"),
                       json::text_of(scope, "resolved_by"));
  };
  EXPECT_EQ(resolved(), "scratch by default");
  request.headers.add("x-memory-actor-fallback-workspace", "default");
  // Header values are percent-decoded: %70 is "p", which makes this "api".
  request.headers.add("x-memory-actor-fallback-project", "a%70i");
  EXPECT_EQ(resolved(), "api by explicit");
  // The fallback headers are still on the request, but the session's project goes before them, and
  // they go before the default.
  active_projects.works_in({.session = "s1"}, project, false);
  EXPECT_EQ(resolved(), "scratch by session");
}

}  // namespace
}  // namespace orvane::mcp
