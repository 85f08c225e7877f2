/*
 * Checks which lines of a text reach the snippet, and where it is cut when they are too long. The
 * limit is tested with characters of two and three bytes, so counting bytes would fail.
 */
#include "core/page_snippet.h"

#include <gtest/gtest.h>

namespace orvane {
namespace {

std::string repeated(std::size_t count, const char* text) {
  std::string result;
  while (count-- > 0) result += text;
  return result;
}

// A fence that is not closed makes everything code, and the whole text comes back instead. "1)
// Step" keeps its number because a list marker needs a dot.
TEST(PageSnippetTest, KeepsProseAndNothingElse) {
  const struct {
    const char* markdown;
    const char* title;
    const char* snippet;
  } cases[] = {
      {"# Setup\n\nRun the tests.\r\n- Use the fast profile.", "Setup",
       "Run the tests. Use the fast profile."},
      {"Setup\nRun", "Setup", "Run"},
      {"Setup guide for new machines\nRun", "Setup guide…", "Run"},
      {"- **Status:** done\n- **Bold** point\n12. Step\n1) Step", "",
       "**Bold** point Step 1) Step"},
      {"```sh\nmake\n``` no end\n```\nafter", "", "after"},
      {"~~~\nall of it is code", "", "~~~\nall of it is code"},
      {"", "", ""},
  };
  for (const auto& [markdown, title, snippet] : cases)
    EXPECT_EQ(page_snippet(markdown, title), snippet);
}

TEST(PageSnippetTest, EndsBeforeALineThatDoesNotFit) {
  const std::string line = repeated(200, "é");
  EXPECT_EQ(page_snippet(line + "\n" + repeated(50, "b"), ""), line);
  EXPECT_EQ(page_snippet(line + "\n" + repeated(39, "b"), ""), line + " " + repeated(39, "b"));
  // The ellipsis counts as one of the 240 characters, which leaves 239.
  EXPECT_EQ(page_snippet(repeated(300, "記"), ""), repeated(239, "記") + "…");
}

}  // namespace
}  // namespace orvane
