// Keeps one runaway agent from taking the server from all others.
#pragma once

#include <chrono>
#include <mutex>
#include <string>

#include "base/bounded_map.h"

namespace orvane::hooks {

// Any number of threads may use it.
class RateLimiter {
 public:
  using Clock = std::chrono::steady_clock;

  // Each source may send `burst` events at once, and `per_second` in the long run. A rate of 0
  // limits nobody; a burst of 0 is a second's worth.
  RateLimiter(double per_second, double burst);

  bool admits(const std::string& source, Clock::time_point now = Clock::now());

 private:
  struct Budget {
    double events;
    Clock::time_point at;
  };

  const double per_second_;
  const double burst_;
  std::mutex lock_;
  BoundedMap<std::string, Budget> budgets_{4096};
};

}  // namespace orvane::hooks
