// Tells the database which pages agents were given. Calls don't wait for that, and an agent that reads
// a page in a loop counts once a minute.
#pragma once

#include <chrono>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "base/uuid.h"
#include "base/workers.h"
#include "store/store.h"

namespace orvane::mcp {

class ReadingNotes {
 public:
  using Clock = std::chrono::steady_clock;

  explicit ReadingNotes(Store& store) : store_(store) {}

  // Never fails. `reader` is an ActorContext::identity_key.
  void add(const std::vector<Uuid>& pages, const std::optional<std::string>& reader,
           Clock::time_point now = Clock::now());

 private:
  Store& store_;
  std::mutex lock_;
  std::map<std::pair<Uuid, std::optional<std::string>>, Clock::time_point> last_noted_;
  Workers writing_{"orvane-access", 1};  // its jobs use all of the above
};

}  // namespace orvane::mcp
