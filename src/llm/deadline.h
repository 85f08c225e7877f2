// For whoever waits for a model no longer than a while.
#pragma once

#include <atomic>
#include <chrono>
#include <functional>
#include <stop_token>
#include <thread>

#include "base/pause.h"

namespace orvane::llm {

// Fires when the caller stops, or when the time is up.
class Deadline {
 public:
  Deadline(std::chrono::milliseconds timeout, const std::stop_token& stop)
      : forward_(stop, [this] { source_.request_stop(); }),
        timer_([this, timeout](const std::stop_token& done) {
          if (!pause_for(timeout, done)) return;
          has_passed_ = true;
          source_.request_stop();
        }) {}

  std::stop_token token() const { return source_.get_token(); }
  bool has_passed() const { return has_passed_; }

 private:
  std::stop_source source_;
  std::atomic<bool> has_passed_ = false;
  std::stop_callback<std::function<void()>> forward_;
  std::jthread timer_;
};

}  // namespace orvane::llm
