/*
 * Pins down what names turn into, who owns a private profile, and which names count as the same.
 */
#include "core/project_names.h"

#include <gtest/gtest.h>

namespace orvane::project_names {
namespace {

TEST(ProjectNamesTest, AnyTextBecomesAName) {
  const std::pair<const char*, const char*> cases[] = {
      {"acme/api", "acme-api"}, {" My Repo! ", "My-Repo"}, {"---", "repository"},
      {"", "repository"},       {".git", ".git"},          {"größe ②", "größe-②"},
  };
  for (const auto& [text, name] : cases) EXPECT_EQ(slug(text), name) << text;
}

TEST(ProjectNamesTest, APrivateProfileNamesItsOwner) {
  const Uuid user = *Uuid::parse("0192f3c4-0000-7000-8000-00000000abcd");
  EXPECT_EQ(private_profile_of(user), "_profile.0192f3c400007000800000000000abcd");
  EXPECT_EQ(owner_of_private_profile(private_profile_of(user)), user);
  // The id is right but its spelling is not the one that private_profile_of() writes, so it has no
  // owner.
  EXPECT_EQ(owner_of_private_profile("_profile." + user.text()), std::nullopt) << "another project";
  EXPECT_EQ(owner_of_private_profile("_profile"), std::nullopt);
  // "_profile.x" is a profile by its prefix alone, even though no id follows.
  EXPECT_TRUE(is_profile("_profile.x") && is_profile("_profile"));
  EXPECT_FALSE(is_profile("_profiles") || is_profile("_Profile"));
}

TEST(ProjectNamesTest, KeysAreEqualForNamesThatPeopleMixUp) {
  // One side spells the accent as a separate code point; decomposing makes both equal.
  EXPECT_EQ(case_key("  Café "), case_key("cafe\u0301"));
  EXPECT_NE(case_key("Café"), case_key("cafe"));
  EXPECT_EQ(accent_key("Café"), accent_key("CAFE"));
  // The ligature U+FB01 falls apart into "f" and "i".
  EXPECT_EQ(accent_key("\uFB01le"), "file");
  EXPECT_EQ(case_key(" "), "");
}

}  // namespace
}  // namespace orvane::project_names
