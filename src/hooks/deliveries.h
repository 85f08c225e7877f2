// What went out with which answer to a hook, and is told once: a handoff, and what others did in the workstream. If
// the answer got lost on its way to the agent, that would reach nobody: so the hook, which has named its request, takes
// the answer back.
#pragma once

#include <cstdint>
#include <mutex>
#include <optional>
#include <string>

#include "base/uuid.h"
#include "base/bounded_map.h"

namespace orvane::hooks {

struct Delivered {
  // Of a managed run: see managed_runs::take_back.
  struct Work {
    Uuid run;
    std::string session;
    std::int64_t read_before;
  };
  std::optional<Uuid> handoff{};
  std::optional<Work> work{};
};

// Any number of threads may use it. A restart forgets all; see handoffs::can_accept.
class Deliveries {
 public:
  // In the transaction that gives it away. False when the answer has been taken back already: a server that was
  // asleep may hear of that first. Hooks that name no request keep what they get.
  bool add(const std::string& request, const Uuid& handoff) {
    return add(request, [&](Delivered& answer) { answer.handoff = handoff; });
  }
  bool add(const std::string& request, const Delivered::Work& work) {
    return add(request, [&](Delivered& answer) { answer.work = work; });
  }

  // Nothing will go out with the answer any more.
  Delivered take_back(const std::string& request) {
    const std::lock_guard lock(lock_);
    auto& answer = answers_.get_or_add(request, std::nullopt);
    Delivered lost = answer.value_or(Delivered());
    answer.reset();
    return lost;
  }

 private:
  bool add(const std::string& request, const auto& change) {
    if (request.empty()) return true;
    const std::lock_guard lock(lock_);
    auto& answer = answers_.get_or_add(request, Delivered());
    if (answer) change(*answer);
    return answer.has_value();
  }

  std::mutex lock_;
  BoundedMap<std::string, std::optional<Delivered>> answers_{4096};  // nothing: taken back
};

}  // namespace orvane::hooks
