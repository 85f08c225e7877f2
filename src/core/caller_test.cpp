/*
 * Pins the form of identity keys, which of a caller's names wins, and when a directory carries an
 * id instead of the user's name.
 */
#include "core/caller.h"

#include <gmock/gmock.h>

namespace orvane {
namespace {

TEST(CallerTest, AnIdentityHasOneKeyAndOneDirectory) {
  EXPECT_EQ(ActorContext{}.identity_key(), std::nullopt);
  EXPECT_EQ((ActorContext{.user = " "}.identity_key()), std::nullopt);
  // An issuer without a subject identifies nobody, so the trimmed user name counts.
  EXPECT_EQ((ActorContext{.user = " anna ", .issuer = "issuer-a"}.identity_key()), "user:anna");
  EXPECT_EQ((ActorContext{.user = "anna", .issuer = "issuer-a", .sub = "42"}.identity_key()),
            "oidc:8:issuer-a42");

  EXPECT_EQ((ActorContext{.user = "al.ice_2"}.slot_namespace()), "u-al.ice_2");
  // One name for each reason: a capital, a dot at the end, a slash.
  for (const char* name : {"Alice", "alice.", "a/b"})
    EXPECT_THAT(*ActorContext{.user = name}.slot_namespace(), testing::StartsWith("uh-")) << name;
  EXPECT_THAT(*(ActorContext{.issuer = "a", .sub = "b"}.slot_namespace()), testing::StartsWith("o-"));
}

}  // namespace
}  // namespace orvane
