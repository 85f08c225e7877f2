/*
 * Runs profile passes in a loop, where wake sets a flag that is cleared before each pass, so
 * several wakes during a pass or rest lead to one more pass, and a failed pass doesn't end the
 * loop.
 */
#include "knowledge/profile/worker.h"

#include "base/error.h"
#include "base/log.h"
#include "llm/error.h"

namespace orvane::knowledge {
namespace {

constexpr log::Target log_profile{"orvane_consolidate::profile"};

}  // namespace

void ProfileWorker::run(const std::stop_token& stop) {
  std::unique_lock guard(lock_);
  // With news waiting, the wait returns true even after a stop, hence the second check.
  while (woken_.wait(guard, stop, [&] { return has_news_; }) && !stop.stop_requested()) {
    has_news_ = false;
    // The pass runs without the lock, so wake doesn't block for its length.
    guard.unlock();
    try {
      const ProfileReport report = pass_.run({}, stop);
      for (const std::string& error : report.errors)
        log_profile.warn("profile pass went on without a part", {{"error", error}});
      if (report.entries_written > 0)
        log_profile.info("profile pass", {{"entries_written", report.entries_written},
                                          {"candidates_added", report.candidates_added}});
    } catch (const llm::Stopped&) {
      return;
    } catch (const std::exception& error) {
      log_profile.warn("profile pass failed", {{"error", describe(error)}});
    }
    guard.lock();
    // The predicate is never true, so wake can't shorten the rest, but a stop can.
    woken_.wait_for(guard, stop, rest_, [] { return false; });
  }
}

void ProfileWorker::wake() {
  {
    const std::lock_guard guard(lock_);
    has_news_ = true;
  }
  woken_.notify_all();
}

}  // namespace orvane::knowledge
