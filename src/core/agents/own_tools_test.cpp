/*
 * Checks with tables of examples which tool calls count as the memory's own: by name, through a
 * wrapping tool, and in a shell. The near misses in each table matter as much as the matches,
 * since they hold the limits of the matching in place. Each failure prints the example it came
 * from.
 */
#include "core/agents/own_tools.h"

#include <gtest/gtest.h>

namespace orvane {
namespace {

TEST(OwnToolsTest, AreKnownByEveryNameThatAgentsGiveThem) {
  // "orvane-remember" is not a listed tool and passes by its server alone.
  // "mcp__my-notes__memory_query" is the reverse: only its ending is known.
  for (const char* name :
       {"memory_query", "mcp__orvane__memory_query", "mcp__orvane_memory_query",
        "mcp_orvane_memory_query", "orvane-memory_query", "orvane_memory_query",
        "orvane__memory_query", "orvane___memory_query", "mcp__plugin_orvane_orvane__memory_query",
        "mcp__my-notes__memory_query", "orvane-remember"})
    EXPECT_TRUE(is_own_tool(name)) << name;
  // In "mcp__github__orvane_issues" the server is github, so our name further on does not count.
  for (const char* name : {"", "orvane", "orvanes_x", "memory_search", "mcp__memory__search",
                           "read_memory", "mcp__github__orvane_issues", "inmemory_query"})
    EXPECT_FALSE(is_own_tool(name)) << name;
}

TEST(OwnToolsTest, AreSeenThroughTheToolsThatCallThem) {
  // The last row has a member that a wrapper would use, but Bash is no wrapper, so it is not
  // looked at.
  const std::tuple<const char*, const char*, OwnCall> cases[] = {
      {"DeferExecuteTool", R"({"toolName":"mcp__orvane__memory_query"})", OwnCall::again},
      {"DeferExecuteTool", R"({"toolName":"mcp__github__search"})", OwnCall::no},
      {"execute", R"({"code":"return await tools.orvane.memory_query({});"})", OwnCall::again},
      {"execute", R"({"code":"return 1"})", OwnCall::no},
      {"use_tool", R"({"tool_name":"orvane__memory_query"})", OwnCall::yes},
      {"tool_call", R"({"name":"mcp__orvane__memory_query"})", OwnCall::yes},
      {"call_mcp_tool", R"({"ServerName":"orvane","ToolName":"memory_query"})", OwnCall::yes},
      {"ToolSearch", R"({"query":"select:mcp__orvane__memory_query"})", OwnCall::yes},
      {"write", R"({"path":"xd://mcp__orvane_memory_query"})", OwnCall::again},
      {"write", R"({"path":"orvane_notes"})", OwnCall::no},
      {"Bash", R"({"name":"memory_query"})", OwnCall::no},
  };
  for (const auto& [tool, text, expected] : cases) {
    // The call holds only a pointer to its input, so the value has to be a variable that outlives
    // it.
    const json::Value input = json::parse(text);
    EXPECT_EQ(own_call({.name = tool, .input = &input}), expected) << tool << " " << text;
  }
}

TEST(OwnToolsTest, AreSeenInTheShell) {
  // In the git row the quoted message is one word to the shell, so no word equals the name of the
  // program. In the npm row "orvane" is a folder, and the words after it end the match before
  // "search".
  const std::pair<const char*, OwnCall> cases[] = {
      {"cd /src && orvane search 'wal mode' | head", OwnCall::yes},
      {"~/bin/orvane --data-dir /x --language=en read-page --path a.md", OwnCall::yes},
      {"if true; then orvane recent; fi", OwnCall::yes},
      {"curl -s http://localhost:49374/api/v1/pages", OwnCall::yes},
      {"sed -n 1,60p /home/ada/.local/share/orvane/runs/3f/context/history.md", OwnCall::yes},
      {"cat \"$ORVANE_PREVIOUS_SESSION_HISTORY\"", OwnCall::yes},
      {"cat docs/context/history.md", OwnCall::no},
      {"orvane status", OwnCall::no},
      {"cd orvane && npm run search", OwnCall::no},
      {"git commit -m 'Try orvane search'", OwnCall::no},
      {"grep -rn 127.0.0.1:49374 docs", OwnCall::no},
  };
  for (const auto& [command, expected] : cases) {
    const json::Value input = json::Object{{"command", command}};
    EXPECT_EQ(own_call({.name = "Bash", .input = &input}), expected) << command;
  }
  // The command may also be a list of arguments with the script inside it. The tool has another
  // name here, because the input decides and not the name.
  const json::Value words = json::parse(R"({"command":["bash","-lc","orvane search x"]})");
  EXPECT_EQ(own_call({.name = "shell", .input = &words}), OwnCall::yes);
}

}  // namespace
}  // namespace orvane
