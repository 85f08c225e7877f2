#include "cli/settings/runtime_bounds.h"

#include <gtest/gtest.h>

namespace orvane::cli {
namespace {

TEST(RuntimeBoundsTest, OnlyPlainNumbersWithinTheBoundsCount) {
  EXPECT_EQ(parse_thread_bound("1", 256), 1u);
  EXPECT_EQ(parse_thread_bound("256", 256), 256u);
  for (const char* value :
       {"", "0", "257", "-1", "+4", "4x", " 4", "4 ", "1000000000000000000000000"})
    EXPECT_EQ(parse_thread_bound(value, 256), std::nullopt) << value;

  const RuntimeBounds bounds =
      runtime_bounds({{"ORVANE_WORKER_THREADS", "257"}, {"ORVANE_MAX_BLOCKING_THREADS", "512"}});
  EXPECT_EQ(bounds.worker_threads, std::nullopt);
  EXPECT_EQ(bounds.max_blocking_threads, 512u);
}

}  // namespace
}  // namespace orvane::cli
