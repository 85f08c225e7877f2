/*
 * Runs real threads and uses semaphores to learn when a job has started, so that no test has to
 * guess with sleeps.
 */
#include "base/scheduler.h"

#include <gtest/gtest.h>

#include <atomic>
#include <semaphore>

namespace orvane {
namespace {

using namespace std::chrono_literals;

TEST(SchedulerTest, AJobComesAgainWhateverBecameOfIt) {
  Scheduler scheduler;
  std::counting_semaphore runs(0);
  scheduler.every(0s, "test", [&](const std::stop_token&) {
    runs.release();
    throw std::runtime_error("this time it failed");
  });
  // The second and third runs can only come if the throw didn't end the loop. Ten seconds is a
  // limit, not a wait.
  for (int i = 0; i < 3; ++i) EXPECT_TRUE(runs.try_acquire_for(10s));
}

TEST(SchedulerTest, WaitingJobsStopAtOnceAndOthersWhenTheyCan) {
  Scheduler scheduler;
  std::binary_semaphore ran(0), may_end(0);
  scheduler.every(1h, "waiting", [&](const std::stop_token&) { ran.release(); });
  ran.acquire();
  EXPECT_TRUE(scheduler.stop(10s));

  Scheduler busy;
  busy.every(1h, "busy", [&](const std::stop_token&) {
    ran.release();
    may_end.acquire();
  });
  ran.acquire();
  EXPECT_FALSE(busy.stop(1ms));
  // Must come before busy is destroyed, because its thread is joined there and the job still waits
  // for this.
  may_end.release();
}

}  // namespace
}  // namespace orvane
