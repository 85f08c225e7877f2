/*
 * Checks with made-up times when edits fall due, so that nothing has to wait.
 */
#include "wiki/edits.h"

#include <gtest/gtest.h>

namespace orvane::wiki {
namespace {

using namespace std::chrono_literals;

TEST(EditsTest, AreDueSoonAfterTheLastAndWhileSomebodyGoesOn) {
  Edits edits;
  const Edits::Clock::time_point begin{};
  EXPECT_EQ(edits.due(), Edits::Clock::time_point::max());
  edits.add("a.md", begin);
  EXPECT_EQ(edits.due(), begin + 10s);
  for (auto time = 4s; time < 60s; time += 4s) edits.add("a.md", begin + time);
  // The last edit, at 56s, would give 66s, but the first one sets the limit at 60s.
  EXPECT_EQ(edits.due(), begin + 60s);
  EXPECT_EQ(edits.take(), std::set<std::string>{"a.md"});
  edits.add("b.md", begin + 100s);
  EXPECT_EQ(edits.due(), begin + 110s);
}

}  // namespace
}  // namespace orvane::wiki
