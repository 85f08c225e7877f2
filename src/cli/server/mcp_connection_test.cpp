/*
 * Checks how a server's address becomes that of its MCP endpoint, and how a tool call that names
 * no project gets the default one. For the second, a local HTTP server gives the client a canned
 * list of tools, and DefaultProject has to tell from their input schemas which of them take a
 * project.
 */
#include "cli/server/mcp_connection.h"

#include <gmock/gmock.h>

#include "base/test_http_server.h"

namespace orvane::cli {
namespace {

TEST(McpConnectionTest, FindsTheEndpointOfAServer) {
  const std::pair<const char*, const char*> cases[] = {
      {" http://127.0.0.1:49374 ", "http://127.0.0.1:49374/mcp"},
      {"http://127.0.0.1:49374///", "http://127.0.0.1:49374/mcp"},
      {"http://127.0.0.1:49374/mcp/", "http://127.0.0.1:49374/mcp"},
      {"http://h:8080/base?flavor=x", "http://h:8080/base/mcp?flavor=x"},
  };
  for (const auto& [url, endpoint] : cases) EXPECT_EQ(mcp_endpoint(url).text(), endpoint);
  EXPECT_THROW(mcp_endpoint("127.0.0.1:49374"), std::runtime_error);
}

TEST(McpConnectionTest, CallsAreAboutTheProjectUnlessTheySayOtherwise) {
  // The properties of "both" are null here: that the keys are there is enough. "one" has no
  // `project`, so its calls stay as they are.
  TestHttpServer upstream({http_answer("200 OK", R"({"result":{"tools":[
      {"name":"both","inputSchema":{"properties":{"workspace":null,"project":null}}},
      {"name":"one","inputSchema":{"properties":{"workspace":{}}}}, {"name":"none"}]}})")});
  mcp::Client server(*Url::parse(upstream.url()), {});
  DefaultProject project(server, ProjectNames{"w", "p"});
  // A null `workspace` counts as not given. The word "project" as the value of `scope` names none,
  // while a `project_id` does and keeps both defaults out.
  const std::pair<const char*, const char*> cases[] = {
      {R"({"name":"both"})", R"({"name":"both","arguments":{"workspace":"w","project":"p"}})"},
      {R"({"name":"both","arguments":{"workspace":null,"scope":"project"}})",
       R"({"name":"both","arguments":{"workspace":"w","scope":"project","project":"p"}})"},
      {R"({"name":"both","arguments":{"project_id":7}})",
       R"({"name":"both","arguments":{"project_id":7}})"},
      {R"({"name":"one"})", R"({"name":"one"})"},
  };
  for (const auto& [given, expected] : cases) {
    json::Value call = json::parse(given);
    project.add_to(call);
    EXPECT_EQ(json::write(call), expected);
  }
}

}  // namespace
}  // namespace orvane::cli
