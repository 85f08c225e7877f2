// Who may change the wiki's files, and the rows that belong to them, at a time:
//
//   const auto lock = locks.lock({{scope, "notes/plan.md"}});
//   const auto lock = locks.lock_tree();
//
// Turns come in the order in which they were asked for. A shared mutex of the standard library
// would let one writer after the other pass a purge that waits for them all.
//
// A thread holds one of these locks at most, and takes it before those inside History and Files.
// The store's writer thread takes none: whoever holds one may wait for it.
#pragma once

#include <condition_variable>
#include <list>
#include <mutex>
#include <set>

#include "store/fingerprints.h"

namespace orvane::wiki {

class PageLocks {
 public:
  class Lock;

  // For changes of these pages alone. They are locked together, so that nobody holds one and waits
  // for another.
  Lock lock(std::set<WikiFile> pages);
  // For whatever changes more than single pages.
  Lock lock_tree();

 private:
  // What somebody holds or waits for; no pages mean the whole tree.
  using Claim = std::set<WikiFile>;

  static bool exclude_each_other(const Claim& one, const Claim& other);
  Lock wait_turn(Claim claim);

  std::mutex mutex_;
  std::condition_variable released_;
  std::list<Claim> claims_;  // in the order in which they came
};

class [[nodiscard]] PageLocks::Lock {
 public:
  Lock(Lock&&) = delete;
  ~Lock();

 private:
  friend PageLocks;
  Lock(PageLocks& locks, std::list<Claim>::iterator claim) : locks_(locks), claim_(claim) {}

  PageLocks& locks_;
  const std::list<Claim>::iterator claim_;
};

}  // namespace orvane::wiki
