/*
 * Collects paths under one lock and works out when they are due, from the first and the latest
 * edit since the last `take`. Each `add` wakes whoever is in `wait`, which reckons its end anew.
 */
#include "wiki/edits.h"

#include <algorithm>
#include <utility>

namespace orvane::wiki {
namespace {

using namespace std::chrono_literals;

constexpr auto quiet_time = 10s;
constexpr auto longest_wait = 60s;

}  // namespace

void Edits::add(std::string path, Clock::time_point now) {
  const std::lock_guard lock(lock_);
  if (paths_.empty()) first_ = now;
  latest_ = now;
  paths_.insert(std::move(path));
  added_.notify_all();
}

void Edits::add(const std::set<std::string>& paths) {
  for (const std::string& path : paths) add(path);
}

std::set<std::string> Edits::take() {
  const std::lock_guard lock(lock_);
  return std::exchange(paths_, {});
}

Edits::Clock::time_point Edits::due() const {
  const std::lock_guard lock(lock_);
  return due_now();
}

Edits::Clock::time_point Edits::due_now() const {
  return paths_.empty() ? Clock::time_point::max()
                        : std::min(latest_ + quiet_time, first_ + longest_wait);
}

void Edits::ask_for_turn(Clock::time_point time) {
  const std::lock_guard lock(lock_);
  turn_ = std::min(turn_, time);
  added_.notify_all();
}

void Edits::wait(Clock::time_point deadline, const std::stop_token& stop) {
  std::unique_lock lock(lock_);
  const auto end = [&] { return std::min({deadline, due_now(), turn_}); };
  while (!stop.stop_requested() && Clock::now() < end()) {
    // Wakes early only if the end has moved nearer. If new edits have put it off, the wait runs
    // out at the old time and the loop goes round again.
    const auto known = end();
    added_.wait_until(lock, stop, known, [&] { return end() < known; });
  }
  // A turn serves once; left as it is, it would end every later wait at once.
  if (Clock::now() >= turn_) turn_ = Clock::time_point::max();
}

}  // namespace orvane::wiki
