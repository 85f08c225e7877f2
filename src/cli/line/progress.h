// How far long work is, on one line of the terminal that goes away again. Prints nothing where
// nobody watches.
#pragma once

#include <chrono>
#include <string>

namespace orvane::cli {

class Progress {
 public:
  Progress();
  ~Progress() { clear(); }
  Progress(const Progress&) = delete;
  Progress& operator=(const Progress&) = delete;

  // Whether a new text would be seen now: a few in a second are enough.
  bool is_due() const { return is_watched_ && Clock::now() >= next_; }
  void show(const std::string& text);
  // To be called before anything else is printed.
  void clear();

 private:
  using Clock = std::chrono::steady_clock;

  const bool is_watched_;
  bool is_shown_ = false;
  Clock::time_point next_{};
};

}  // namespace orvane::cli
