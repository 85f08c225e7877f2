/*
 * Merges a second page into a first and compares the whole text, for repeated blocks, a continued
 * list and a new section.
 */
#include "knowledge/sessions/additions.h"

#include <gtest/gtest.h>

namespace orvane::knowledge {
namespace {

TEST(AdditionsTest, NothingGoesAndNothingStandsThereTwice) {
  const std::string page =
      "# Login\n\nCookies need SameSite.\n\n## Steps\n\n1. clear\n2. log in\n\n## See\n\nx.md\n";
  const struct {
    const char *other, *expected;
  } cases[] = {
      {"# Login\n\ncookies  need SameSite.\n", page.c_str()},
      {"# Login\n\nIt loops on Safari.\n\n## Steps\n\n1. clear\n3. wait\n\n## New\n\n```\na\n\nb\n```",
       "# Login\n\nCookies need SameSite.\n\nIt loops on Safari.\n\n## Steps\n\n1. clear\n2. log in\n3. wait\n\n"
       "## See\n\nx.md\n\n## New\n\n```\na\n\nb\n```\n"},
  };
  for (const auto& [other, expected] : cases) EXPECT_EQ(with_additions(page, other), expected);
  // An empty page takes the other as it is, without a final line break.
  EXPECT_EQ(with_additions("", "# A\n\nb"), "# A\n\nb");
}

}  // namespace
}  // namespace orvane::knowledge
