/*
 * Checks how the scheduler hands out places, by holding some turns and watching what further calls
 * get: a place, a wait or an exception. A turn keeps its place until it is destroyed, so the
 * scopes in the tests decide when one comes free. Where a call must really wait, it does so on a
 * thread of its own, and the scheduler's report tells when it has begun.
 */
#include "llm/scheduler.h"

#include <atomic>
#include <gtest/gtest.h>
#include <thread>

#include "llm/error.h"

namespace orvane::llm {
namespace {

Call call_of(std::string project, Workload workload = Workload::consolidation) {
  return {.workload = workload, .scope = {.workspace = "w", .project = std::move(project)}};
}

void await(const std::function<bool()>& condition) {
  while (!condition()) std::this_thread::yield();
}

TEST(SchedulerTest, LetsPeopleGoFirstAndProjectsTakeTurns) {
  Scheduler scheduler({.max_concurrent = 1, .max_background_per_project = 1});
  std::mutex lock;
  std::string order;
  std::vector<std::jthread> threads;
  const auto arrive = [&](char name, Call call) {
    const auto waiting = [&] {
      const SchedulerReport report = scheduler.report();
      return report.waiting_background + report.waiting_foreground;
    };
    // Taken before the thread starts: `arrive` returns once the sum has grown, so the calls queue
    // in the order written below.
    const auto before = waiting();
    threads.emplace_back([&, name, call = std::move(call)] {
      const Scheduler::Turn turn = scheduler.wait(call);
      const std::lock_guard guard(lock);
      order += name;
    });
    await([&] { return waiting() > before; });
  };
  {
    const Scheduler::Turn first = scheduler.wait(call_of("a"));
    for (int i = 0; i < 200; ++i) arrive('a', call_of("a"));
    arrive('b', call_of("b"));
    arrive('n', {.workload = Workload::lint});
    arrive('q', call_of("a", Workload::query_answer));
    arrive('p', {.is_awaited = true});
  }
  threads.clear();
  // People come first, in order of arrival; then the projects alternate, though 200 calls of "a"
  // were there before "b". The sum is 200 + 4.
  EXPECT_EQ(order.substr(0, 5), "qpbna");
  EXPECT_EQ(order.size(), 204u);
}

TEST(SchedulerTest, RefusesPeopleOnlyWhenTooManyWait) {
  Scheduler scheduler({.max_people = 1});
  const Scheduler::Turn first = scheduler.wait({.is_awaited = true});
  EXPECT_THROW(scheduler.wait({.is_awaited = true}), LlmError);
  EXPECT_TRUE(scheduler.wait(call_of("a")));
}

TEST(SchedulerTest, KeepsAPlaceForPeopleAndNoneForOneProject) {
  Scheduler scheduler({.max_concurrent = 4, .max_background_per_project = 2});
  const auto has_room = [&](const Call& wanted) {
    std::stop_source stop;
    Call call = wanted;
    call.stop = stop.get_token();
    // Stopped beforehand, `wait` either finds a free place or throws at once, so no thread is
    // needed.
    stop.request_stop();
    try {
      scheduler.wait(call);
      return true;
    } catch (const Stopped&) {
      return false;
    }
  };
  const auto one = scheduler.wait(call_of("a")), two = scheduler.wait(call_of("a"));
  EXPECT_FALSE(has_room(call_of("a")));
  const auto three = scheduler.wait(call_of("b"));
  // Three of four places are taken. The last is kept for people, so "c" is refused although it has
  // nothing running, and the rerank call gets in.
  EXPECT_FALSE(has_room(call_of("c")));
  EXPECT_TRUE(has_room(call_of("a", Workload::rerank)));
  EXPECT_EQ(scheduler.report().in_flight_background, 3u);
  EXPECT_EQ(scheduler.report().waiting_background, 0u);
}

TEST(SchedulerTest, StopsWaitingAtOnce) {
  Scheduler scheduler({.max_concurrent = 1});
  const auto turn = scheduler.wait({});
  std::stop_source stop;
  std::atomic<bool> was_stopped = false;
  {
    const std::jthread waiting([&] {
      try {
        scheduler.wait({.stop = stop.get_token()});
      } catch (const Stopped&) {
        was_stopped = true;
      }
    });
    // Otherwise the stop could come before the thread has begun to wait.
    await([&] { return scheduler.report().waiting_background == 1; });
    stop.request_stop();
  }
  EXPECT_TRUE(was_stopped);
}

}  // namespace
}  // namespace orvane::llm
