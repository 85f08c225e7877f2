// Which handoff went out with which answer to a hook. One whose answer got lost on its way to the agent would
// reach nobody: so the hook, which has named its request, takes the answer back.
#pragma once

#include <mutex>
#include <optional>
#include <string>

#include "base/uuid.h"
#include "base/bounded_map.h"

namespace orvane::hooks {

// Any number of threads may use it. A restart forgets all; see handoffs::can_accept.
class Deliveries {
 public:
  // In the transaction that gives the handoff away. False when the answer has been taken back already: a
  // server that was asleep may hear of that first. Hooks that name no request keep what they get.
  bool add(const std::string& request, const Uuid& handoff) {
    if (request.empty()) return true;
    const std::lock_guard lock(lock_);
    return answers_.get_or_add(request, handoff) == handoff;
  }

  // What went out with the answer, if anything did. Nothing will any more.
  std::optional<Uuid> take_back(const std::string& request) {
    const std::lock_guard lock(lock_);
    return answers_.get_or_add(request, std::nullopt);
  }

 private:
  std::mutex lock_;
  BoundedMap<std::string, std::optional<Uuid>> answers_{4096};
};

}  // namespace orvane::hooks
