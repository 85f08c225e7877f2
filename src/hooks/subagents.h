// Tells events of agents that were sent out by another agent, for projects that keep none of them.
#pragma once

#include <mutex>
#include <string>

#include "base/bounded_map.h"
#include "hooks/event.h"

namespace orvane::hooks {

// Any number of threads may use it.
class Subagents {
 public:
  enum class Sender { other, subagent, subagent_with_session };
  // Most agents report a subagent's work in the session that sent it out, and say so. Others give
  // it a session of its own and say so only once, with `subagent_with_session`: that session is
  // remembered until it ends.
  Sender sender(const Event& event);

 private:
  std::mutex lock_;
  BoundedMap<std::string, bool> sessions_{4096};
};

}  // namespace orvane::hooks
