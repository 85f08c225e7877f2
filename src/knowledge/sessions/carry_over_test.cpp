/*
 * Runs one fixed pair of rule-written texts against several edited versions and compares each
 * whole result, so blank lines, line ends and the order of sections count as well.
 */
#include "knowledge/sessions/carry_over.h"

#include <gtest/gtest.h>

namespace orvane::knowledge {
namespace {

TEST(CarryOverTest, NewsComeIntoATextThatPeopleHaveChanged) {
  // From `before` to `after` four things change: the event count goes from 1 to 3, a second prompt
  // comes, a section "Failed" comes between two old ones, and "- b" joins "Raw". The expected
  // texts differ in which of these find a place.
  const std::string before =
      "# Cache\n\n- events: 1\n\n## Prompts\n\n1. Fix it\n\n## Raw\n\n- a\n\nend\n";
  const std::string after =
      "# Cache\n\n- events: 3\n\n## Prompts\n\n1. Fix it\n2. Go on\n\n## Failed\n\n- x\n\n## Raw\n\n- a\n- b\n\nend\n";
  const struct {
    const char *what, *edited, *expected;
  } cases[] = {
      {"unchanged", before.c_str(), after.c_str()},
      {"a line of their own, one changed, one taken out",
       "# Ours\n\n- events: 1\nsee b.md\n\n## Prompts\n\n1. Fix it (done)\n\n## Raw\n\n\nend\n",
       "# Ours\n\n- events: 3\nsee b.md\n\n## Prompts\n\n1. Fix it (done)\n2. Go on\n\n## Failed\n\n- x\n\n"
       "## Raw\n\n- b\n\nend\n"},
      {"a section taken out, and no last line break",
       "# Cache\n\n- events: 1\n\n## Prompts\n\n1. Fix it\n\nend",
       "# Cache\n\n- events: 3\n\n## Prompts\n\n1. Fix it\n2. Go on\n\n## Failed\n\n- x\n\nend\n"},
      {"other line ends", "# Cache\r\n\r\n- events: 1\r\n\r\nours\r\n",
       "# Cache\r\n\r\n- events: 3\r\n\r\nours\r\n"},
      {"all their own", "Ours\n", "Ours\n"},
  };
  // `what` names the case when one fails.
  for (const auto& [what, edited, expected] : cases)
    EXPECT_EQ(carry_over(before, after, edited), expected) << what;
}

}  // namespace
}  // namespace orvane::knowledge
