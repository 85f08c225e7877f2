/*
 * Runs pi_tools on a real file in a temporary folder and compares either the JSON it returns or
 * the message it throws. One table serves both outcomes, since the loop puts them into the same
 * string.
 */
#include "cli/agents/pi_tools.h"

#include <gmock/gmock.h>

#include "base/error.h"
#include "base/files.h"
#include "base/test_directory.h"

namespace orvane::cli::agents {
namespace {

TEST(PiToolsTest, TakesTextsThatFitTheTools) {
  const TestDirectory directory;
  Config config;
  config.file = directory.path() / "config.toml";
  // Works although config.toml doesn't exist: without overrides, no path is resolved.
  EXPECT_EQ(json::write(pi_tools(config)), R"({"exposure":"direct","direct":null,"overrides":{}})");

  config.pi_direct_tools = {"memory_query"};
  // The spaces are meant: the messages below name `tools.json` without them, so the name is
  // trimmed before use.
  config.pi_tool_overrides = " tools.json ";
  // Each text breaks one rule, except the first, which is valid. The unknown key "name" shows just
  // the outer message, as the cause is nested in it. The last text is one byte over the limit and
  // would not be JSON either, which shows that size is checked before parsing.
  const std::pair<std::string, std::string> cases[] = {
      {R"({"memory_query": {"description": "Looks", "params": {"query": "what"}}})",
       R"({"exposure":"direct","direct":["memory_query"],"overrides":{"memory_query":{"description":"Looks","params":{"query":"what"}}}})"},
      {R"({"memory_dance": {}})", "pi_tool_overrides names unknown tool `memory_dance`"},
      {R"({"memory_query": {"description": " "}})",
       "pi_tool_overrides description for `memory_query` must be non-empty and at most 4096 "
       "characters"},
      {R"({"memory_query": {"params": {"speed": "x"}}})",
       "pi_tool_overrides for `memory_query` names unknown parameter `speed`"},
      {R"({"memory_query": {"params": {}}})",
       "pi_tool_overrides for `memory_query` omits required parameter `query`"},
      {R"({"memory_query": {"name": "x"}})", "parsing pi_tool_overrides file `tools.json`"},
      {std::string(65'537, ' '),
       "pi_tool_overrides file `tools.json` exceeds the 65536 byte limit"},
  };
  for (const auto& [text, expected] : cases) {
    files::replace(directory.path() / "tools.json", text);
    std::string result;
    try {
      result = json::write(pi_tools(config));
    } catch (const std::exception& error) {
      result = error.what();
    }
    EXPECT_EQ(result, expected);
  }
}

}  // namespace
}  // namespace orvane::cli::agents
