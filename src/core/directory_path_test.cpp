/*
 * Checks that different spellings of a directory give one key, and that containment goes by whole
 * names.
 */
#include "core/directory_path.h"

#include <gtest/gtest.h>

namespace orvane {
namespace {

TEST(DirectoryPathTest, TheSameDirectoryHasOneKey) {
  // Case is lost only behind a drive or a double slash. Of "///" one slash is left, and an empty
  // text counts as the root.
  const std::pair<const char*, const char*> cases[] = {
      {"C:\\Users\\Me\\", "c:/users/me"},
      {"\\\\srv\\Share", "//srv/share"},
      {"/Home/Me/", "/Home/Me"},
      {"///", "/"},
      {"", "/"},
  };
  for (const auto& [directory, key] : cases) EXPECT_EQ(directory_key(directory), key) << directory;
}

TEST(DirectoryPathTest, ADirectoryHoldsWhatIsBelowItByWholeNames) {
  EXPECT_TRUE(is_within("/srv/app/web", "/srv/app/"));
  EXPECT_TRUE(is_within("/srv/app/", "/srv/app"));
  EXPECT_TRUE(is_within("C:\\Work\\Repo\\src", "c:/work/repo"));
  EXPECT_TRUE(is_within("/x", "/"));
  EXPECT_FALSE(is_within("/srv/application", "/srv/app"));
  // Without a drive, case tells directories apart.
  EXPECT_FALSE(is_within("/home/a/repo", "/home/a/Repo"));
}

}  // namespace
}  // namespace orvane
