// Keeps people from guessing passwords, and from locking others out by it.
//
// An address gets ten wrong tries within a minute, whatever names it tries. While many addresses
// try one name, each gets three: never none, or a crowd could keep the owner out. A browser that
// was signed in as that user before has ten tries of its own, so that nobody at the same address
// can use them up.
#pragma once

#include <chrono>
#include <mutex>
#include <string>
#include <vector>

#include "base/bounded_map.h"

namespace orvane {

// Any number of threads may use it.
class SignInLimits {
 public:
  using Clock = std::chrono::steady_clock;

  // Who tries: `browser` is empty unless it is known to the user of that name.
  struct Try {
    std::string address;
    std::string username;
    std::string browser{};
  };

  bool is_limited(const std::string& address, Clock::time_point now = Clock::now());
  // False when there were too many. Else the try counts as a wrong one until it is taken back: a
  // thousand at once are no way around the limit.
  bool admits(const Try& attempt, Clock::time_point now = Clock::now());
  // It was right, or nobody could tell.
  void take_back(const Try& attempt);

 private:
  using Times = std::vector<Clock::time_point>;
  using Table = BoundedMap<std::string, Times>;
  static Times& recent(Table& table, const std::string& key, Clock::time_point now);

  std::mutex lock_;
  Table by_address_{4096}, by_username_{4096}, by_browser_{4096};
};

}  // namespace orvane
