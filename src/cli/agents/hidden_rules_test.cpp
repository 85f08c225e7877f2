#include "cli/agents/hidden_rules.h"

#include <gtest/gtest.h>

#include "base/files.h"
#include "base/test_directory.h"

namespace orvane::cli::agents {
namespace {

TEST(HiddenRulesTest, ClaudeCodeReadsItsOwnFilesUnlessTheyImportTheRules) {
  struct Case {
    std::string_view above;  // home/work/CLAUDE.md
    bool is_hidden;
  };
  const Case cases[] = {
      {"# Rules\n", true},
      {"See @shop/AGENTS.md for more.\n", false},
      {"@~/work/shop/AGENTS.md\n", false},
      {"@more.md\n", false},  // which imports them
      {"Write to ana@shop/AGENTS.md\n", true},
      {"Never `@shop/AGENTS.md`, ``a ` @shop/AGENTS.md``\n", true},
      {"An open ` and @shop/AGENTS.md\n", false},
      {"```\n@shop/AGENTS.md\n```\n", true},
      {"@AGENTS.md\n", true},  // another one
  };
  const TestDirectory directory;
  const std::filesystem::path home = directory.path();
  const ProcessEnv env{{"HOME", home.native()}};
  const std::filesystem::path project = home / "work/shop";
  const std::vector<std::filesystem::path> files = {"AGENTS.md"};
  std::filesystem::create_directories(project);
  files::replace(home / ".claude/CLAUDE.md", "# Mine\n");
  EXPECT_FALSE(hidden_rules(files, project, env));

  files::replace(home / "work/more.md", "@shop/AGENTS.md");
  for (const Case& each : cases) {
    files::replace(home / "work/CLAUDE.md", each.above);
    const auto hidden = hidden_rules(files, project, env);
    ASSERT_EQ(hidden.has_value(), each.is_hidden) << each.above;
    if (hidden) {
      EXPECT_EQ(hidden->import_line, "@shop/AGENTS.md");
    }
  }
}

}  // namespace
}  // namespace orvane::cli::agents
