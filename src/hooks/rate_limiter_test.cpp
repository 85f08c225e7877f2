/*
 * Passes its own time points to the limiter, so that no test has to sleep.
 */
#include "hooks/rate_limiter.h"

#include <gtest/gtest.h>

namespace orvane::hooks {
namespace {

using namespace std::chrono_literals;

TEST(RateLimiterTest, ASourceHasABurstAndThenARate) {
  RateLimiter limiter(1, 3);
  const auto now = RateLimiter::Clock::now();
  for (int i = 0; i < 3; ++i) EXPECT_TRUE(limiter.admits("a", now));
  EXPECT_FALSE(limiter.admits("a", now));
  EXPECT_TRUE(limiter.admits("b", now)) << "others are not held up";
  EXPECT_FALSE(limiter.admits("a", now + 500ms));
  EXPECT_TRUE(limiter.admits("a", now + 1s));
  EXPECT_FALSE(limiter.admits("a", now + 1s));

  // 4096 newer sources fill the map, so "a", refused at this same instant, starts again with a
  // full burst.
  for (int i = 0; i < 4096; ++i) limiter.admits(std::to_string(i), now + 1s);
  EXPECT_TRUE(limiter.admits("a", now + 1s)) << "it was forgotten for newer ones";
}

TEST(RateLimiterTest, WithoutARateNobodyIsLimited) {
  RateLimiter off(0, 1);
  const auto now = RateLimiter::Clock::now();
  for (int i = 0; i < 10; ++i) EXPECT_TRUE(off.admits("a", now));
  // The burst of 0 becomes 0.5 and is raised to 1; one second then gives back 0.5, two give 1.
  RateLimiter slow(0.5, 0);
  EXPECT_TRUE(slow.admits("a", now));
  EXPECT_FALSE(slow.admits("a", now + 1s));
  EXPECT_TRUE(slow.admits("a", now + 2s));
}

}  // namespace
}  // namespace orvane::hooks
