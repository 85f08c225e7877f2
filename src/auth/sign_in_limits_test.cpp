/*
 * Drives the limits with a clock of its own, so that a minute passes without waiting.
 */
#include "auth/sign_in_limits.h"

#include <gtest/gtest.h>

namespace orvane {
namespace {

struct SignInLimitsTest : testing::Test {
  SignInLimits limits;
  SignInLimits::Clock::time_point now{};

  int wrong_tries(const SignInLimits::Try& attempt) {
    // Stops at 100, so a limit that never bites fails the test instead of hanging it.
    int count = 0;
    while (count < 100 && limits.admits(attempt, now)) ++count;
    return count;
  }
};

TEST_F(SignInLimitsTest, AnAddressHasTenWrongTriesAMinute) {
  for (int i = 0; i < 50; ++i) {
    EXPECT_TRUE(limits.admits({"home", "ann"}, now));
    limits.take_back({"home", "ann"});
  }
  EXPECT_EQ(wrong_tries({"home", "ann"}), 10);
  EXPECT_FALSE(limits.admits({"home", "ben"}, now));
  EXPECT_TRUE(limits.is_limited("home", now));
  EXPECT_FALSE(limits.is_limited("office", now));
  // At exactly 60 seconds the tries still count; a nanosecond later they are gone.
  now += std::chrono::seconds(60);
  EXPECT_TRUE(limits.is_limited("home", now));
  now += std::chrono::nanoseconds(1);
  EXPECT_EQ(wrong_tries({"home", "ben"}), 10);
}

TEST_F(SignInLimitsTest, NobodyLocksTheOwnerOut) {
  int guesses = 0;
  for (int i = 0; i < 1000; ++i) guesses += wrong_tries({"bot " + std::to_string(i), "ann"});
  // Three bots with ten tries each bring the name to 30; the other 997 get three each, 3021 in
  // all.
  EXPECT_EQ(guesses, 3 * 10 + 997 * 3);
  EXPECT_EQ(wrong_tries({"anywhere", "ann"}), 3);
  EXPECT_EQ(wrong_tries({"anywhere else", "ben"}), 10);
  EXPECT_EQ(wrong_tries({"bot 1", "ann", "ann's browser"}), 10)
      << "though others at that address have used up theirs";
}

}  // namespace
}  // namespace orvane
