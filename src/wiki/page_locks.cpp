/*
 * Grants turns by a queue: each claim is appended to one list under the mutex and waits until no
 * earlier entry conflicts with it, and the destructor of the lock takes it out again.
 */
#include "wiki/page_locks.h"

#include <algorithm>
#include <utility>

namespace orvane::wiki {

PageLocks::Lock PageLocks::lock(std::set<WikiFile> pages) {
  return wait_turn(std::move(pages));
}
PageLocks::Lock PageLocks::lock_tree() {
  return wait_turn({});
}

bool PageLocks::exclude_each_other(const Claim& one, const Claim& other) {
  return one.empty() || other.empty() ||
         std::ranges::any_of(one, [&](const WikiFile& page) { return other.contains(page); });
}

PageLocks::Lock PageLocks::wait_turn(Claim claim) {
  std::unique_lock lock(mutex_);
  const auto own = claims_.insert(claims_.end(), std::move(claim));
  released_.wait(lock, [&] {
    return std::none_of(claims_.begin(), own,
                        [&](const Claim& earlier) { return exclude_each_other(earlier, *own); });
  });
  return Lock(*this, own);
}

PageLocks::Lock::~Lock() {
  {
    const std::lock_guard lock(locks_.mutex_);
    locks_.claims_.erase(claim_);
  }
  // Wakes all waiters, since one released claim may free several, and each checks its own
  // condition.
  locks_.released_.notify_all();
}

}  // namespace orvane::wiki
