// Changed files that wait for a commit beside the work: what people edit, and what a failed commit
// left over.
#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <set>
#include <stop_token>
#include <string>

namespace orvane::wiki {

class Edits {
 public:
  using Clock = std::chrono::steady_clock;

  // The path of a file or of a directory, below which anything may have changed. An empty path
  // stands for the whole wiki.
  void add(std::string path, Clock::time_point now = Clock::now());
  void add(const std::set<std::string>& paths);
  std::set<std::string> take();

  // When they are to be committed: people save often while they write, so soon after the last time;
  // but also while they go on. `Clock::time_point::max()` when there are none.
  Clock::time_point due() const;
  // For other work beside: `wait` returns then, too.
  void ask_for_turn(Clock::time_point time);
  // Returns when they are due, and at the latest at `deadline` or when asked to stop.
  void wait(Clock::time_point deadline, const std::stop_token& stop);

 private:
  Clock::time_point due_now() const;  // for whoever holds the lock

  mutable std::mutex lock_;
  std::condition_variable_any added_;
  std::set<std::string> paths_;
  Clock::time_point first_;
  Clock::time_point latest_;
  Clock::time_point turn_ = Clock::time_point::max();
};

}  // namespace orvane::wiki
