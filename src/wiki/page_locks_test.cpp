#include "wiki/page_locks.h"

#include <atomic>
#include <gtest/gtest.h>
#include <thread>
#include <vector>

namespace orvane::wiki {
namespace {

// Writers that never pause must not keep out whoever needs the whole tree, nor two of them each
// other.
TEST(PageLocksTest, EverybodyGetsATurnAndNobodyIsDisturbed) {
  PageLocks locks;
  const WikiFile pages[] = {{{}, "a.md"}, {{}, "b.md"}, {{}, "c.md"}};
  std::atomic<int> holders[3] = {};
  std::atomic<bool> was_disturbed = false;
  std::vector<std::jthread> writers;
  for (int i = 0; i < 6; ++i) {
    writers.emplace_back([&, i](const std::stop_token& stop) {
      const int one = i % 3;
      const int other = (i + 1 + i / 3) % 3;
      while (!stop.stop_requested()) {
        const auto lock = locks.lock({pages[one], pages[other]});
        if (++holders[one] + ++holders[other] != 2) was_disturbed = true;
        --holders[one];
        --holders[other];
      }
    });
  }
  for (int turn = 0; turn < 200; ++turn) {
    const auto lock = locks.lock_tree();
    if (holders[0] + holders[1] + holders[2] != 0) was_disturbed = true;
  }
  writers.clear();
  EXPECT_FALSE(was_disturbed);
}

}  // namespace
}  // namespace orvane::wiki
