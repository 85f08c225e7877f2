/*
 * Checks both ways in which a phrase can match, by words and by topic, and then which lines of a
 * Markdown list become phrases and which paths lead to it.
 */
#include "core/profile_exclusions.h"

#include <gtest/gtest.h>

namespace orvane {
namespace {

TEST(ProfileExclusions, CoverTheirWordsAndTheirTopics) {
  const ProfileExclusions exclusions({"web search", "npm, pnpm and yarn"});
  EXPECT_TRUE(exclusions.cover("Never use web search for docs", "", "docs search web"));
  // Only the quote holds the phrase here, so the statement alone is not enough.
  EXPECT_TRUE(exclusions.cover("Look it up", "no web search, please", "look"));
  // The item never stands there literally; the topic matches, with npm and pnpm shared.
  EXPECT_TRUE(exclusions.cover("Prefer pnpm to npm", "", "npm pnpm"));
  EXPECT_FALSE(exclusions.cover("Use cargo", "I use cargo", "cargo"));
  EXPECT_FALSE(ProfileExclusions().cover("Use cargo", "", "cargo"));
}

TEST(ProfileExclusions, ReadTheListThatPeopleKeep) {
  ProfileExclusions exclusions;
  // The comment spans two lines, so its state must survive from one to the next.
  exclusions.add_list(
      "# Never record\n\n- \"tabs\"\n2) my client Acme\nplain words\n"
      "<!-- - docker\n- emacs -->\n```\n- vim\n```\n---\n");
  for (const char* listed : {"tabs", "My client ACME", "plain words"})
    EXPECT_TRUE(exclusions.cover(listed, "", "x")) << listed;
  for (const char* other : {"docker", "emacs", "vim", "never record"})
    EXPECT_FALSE(exclusions.cover(other, "", "x")) << other;

  for (const char* path :
       {"profile/_do_not_record.md", " /_DO_NOT_RECORD.md", "Profile/_do_not_record.md"})
    EXPECT_TRUE(ProfileExclusions::is_list(path)) << path;
  // Just one leading folder is taken off, so a deeper path stays different.
  EXPECT_FALSE(ProfileExclusions::is_list("profile/tools/_do_not_record.md"));
}

}  // namespace
}  // namespace orvane
