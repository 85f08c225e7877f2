// For whoever waits for a model no longer than a while.
#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <stop_token>
#include <thread>

namespace orvane::llm {

// Fires when the caller stops, or when the time is up.
class Deadline {
 public:
  Deadline(std::chrono::milliseconds timeout, const std::stop_token& stop)
      : forward_(stop, [this] { source_.request_stop(); }),
        timer_([this, timeout](const std::stop_token& done) {
          std::mutex mutex;
          std::unique_lock lock(mutex);
          std::condition_variable_any().wait_for(lock, done, timeout, [] { return false; });
          if (done.stop_requested()) return;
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
