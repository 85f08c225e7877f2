// How long people wait for a service that hangs: only once in a while. One that refuses at once
// costs nothing, and is asked again with the next search.
#pragma once

#include <algorithm>
#include <atomic>
#include <chrono>

namespace orvane::llm {

// Any number of threads may use it.
class Patience {
 public:
  using Clock = std::chrono::steady_clock;

  bool is_exhausted() const { return Clock::now().time_since_epoch() < until_.load(); }
  void waited_in_vain(Clock::time_point since) {
    const auto now = Clock::now();
    const Clock::duration rest =
        std::min<Clock::duration>(12 * (now - since), std::chrono::minutes(1));
    until_ = (now + rest).time_since_epoch();
  }

 private:
  std::atomic<Clock::duration> until_ = Clock::duration::min();
};

}  // namespace orvane::llm
