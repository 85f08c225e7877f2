#include "mcp/client.h"

#include <fmt/format.h>
#include <gmock/gmock.h>

#include "base/test_http_server.h"
#include "mcp/error.h"

namespace orvane::mcp {
namespace {

using testing::HasSubstr;

std::string begun_session(std::string_view id) {
  std::string answer = http_answer("200 OK", R"({"result":{"protocolVersion":"2025"}})");
  return answer.insert(answer.find("\r\n"), fmt::format("\r\nMcp-Session-Id: {}", id));
}

// The result, or the text of the failure.
std::string outcome(Client& client, std::string_view method = "ping",
                    const json::Value& params = json::Object()) {
  try {
    return json::write(client.request(method, params));
  } catch (const std::exception& error) {
    return error.what();
  }
}

TEST(McpClientTest, FindsTheAnswer) {
  const std::pair<std::string, const char*> cases[] = {
      {http_answer("200 OK", R"({"result":{"a":1}})"), R"({"a":1})"},
      {http_answer("200 OK",
                   "data: {\"method\":\"notifications/progress\"}\r\n\r\n: alive\r\n\r\n"
                   "event: message\r\ndata: {\"result\":\r\ndata: {\"a\":1}}\r\n\r\n",
                   "text/event-stream"),
       R"({"a":1})"},
      {http_answer("404 Not Found", R"({"error":{"code":-32601,"message":"no such method"}})"),
       "no such method"},
      {http_answer("200 OK", "<html>", "text/html"), ": the answer is no MCP message"},
      {http_answer("401 Unauthorized", R"({"error":"auth required"})"), ": 401 Unauthorized"},
  };
  for (const auto& [answer, expected] : cases) {
    TestHttpServer server({answer});
    Client client(*Url::parse(server.url()), {});
    EXPECT_THAT(outcome(client), HasSubstr(expected)) << answer;
  }
}

TEST(McpClientTest, BeginsAnewWithAServerThatHasForgottenIt) {
  const std::string accepted = "HTTP/1.1 202 Accepted\r\nContent-Length: 0\r\n\r\n";
  const std::string answer = http_answer("200 OK", R"({"result":{}})");
  TestHttpServer server({begun_session("one"), accepted, http_answer("404 Not Found", ""),
                         begun_session("two"), accepted, answer, answer, accepted});
  {
    Client client(*Url::parse(server.url()), {});
    client.initialize({{"clientInfo", {{"name", "test"}}}});
    EXPECT_EQ(outcome(client), "{}");
    // Later versions of the protocol have no sessions.
    const json::Value alone = {
        {"name", "t"}, {"_meta", {{"io.modelcontextprotocol/protocolVersion", "2026-07-28"}}}};
    EXPECT_EQ(outcome(client, "tools/call", alone), "{}");
  }
  const std::vector<std::string> requests = server.requests();
  ASSERT_EQ(requests.size(), 8u);
  EXPECT_THAT(requests[2], HasSubstr("mcp-session-id: one\r\n"));
  EXPECT_THAT(requests[3], HasSubstr(R"("params":{"clientInfo":{"name":"test"}}})"));
  EXPECT_THAT(requests[5], HasSubstr("mcp-session-id: two\r\n"));
  EXPECT_THAT(requests[6], HasSubstr("MCP-Protocol-Version: 2026-07-28\r\n"
                                     "Mcp-Method: tools/call\r\nMcp-Name: t\r\n"));
  EXPECT_THAT(requests[7], HasSubstr("DELETE / HTTP/1.1"));
}

}  // namespace
}  // namespace orvane::mcp
