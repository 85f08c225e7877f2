/*
 * Counts tries by the times at which they were made, in three tables under one lock. admits enters
 * a try before anybody knows whether it is wrong, and take_back removes it again.
 */
#include "auth/sign_in_limits.h"

namespace orvane {
namespace {

constexpr std::chrono::seconds window{60};
constexpr std::size_t most = 10;
constexpr std::size_t crowd = 30, most_in_a_crowd = 3;

}  // namespace

SignInLimits::Times& SignInLimits::recent(Table& table, const std::string& key,
                                          Clock::time_point now) {
  Times& times = table.get_or_add(key, {});
  // A time exactly 60 seconds old still counts.
  std::erase_if(times, [&](Clock::time_point time) { return now - time > window; });
  return times;
}

bool SignInLimits::is_limited(const std::string& address, Clock::time_point now) {
  const std::lock_guard lock(lock_);
  // Looks first, so that asking adds no entry for an unknown address.
  return by_address_.find(address) && recent(by_address_, address, now).size() >= most;
}

bool SignInLimits::admits(const Try& attempt, Clock::time_point now) {
  const std::lock_guard lock(lock_);
  if (!attempt.browser.empty()) {
    Times& own = recent(by_browser_, attempt.browser, now);
    if (own.size() >= most) return false;
    own.push_back(now);
    return true;
  }
  Times& of_address = recent(by_address_, attempt.address, now);
  Times& of_name = recent(by_username_, attempt.username, now);
  // Once a name has 30 recent tries, an address with three of its own is refused, instead of ten.
  if (of_address.size() >= (of_name.size() >= crowd ? most_in_a_crowd : most)) return false;
  of_address.push_back(now);
  of_name.push_back(now);
  // The latest 30 are enough to tell a crowd.
  if (of_name.size() > crowd) of_name.erase(of_name.begin());
  return true;
}

void SignInLimits::take_back(const Try& attempt) {
  const std::lock_guard lock(lock_);
  const auto take_one = [](Table& table, const std::string& key) {
    if (Times* times = table.find(key); times && !times->empty()) times->pop_back();
  };
  if (!attempt.browser.empty()) return take_one(by_browser_, attempt.browser);
  take_one(by_address_, attempt.address);
  take_one(by_username_, attempt.username);
}

}  // namespace orvane
