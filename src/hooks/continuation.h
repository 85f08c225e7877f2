// What an agent is told that `orvane run` has started: what others have said and done in its workstream since it was
// there last.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "store/sessions/managed_runs.h"

namespace orvane::hooks {

constexpr std::size_t most_of_run = 30'000;  // where there is room for it

struct Continuation {
  std::string text;
  std::int64_t through;  // the last event that stands in it
};

// The latest of the events, as far as they fit into so many bytes. Nothing when there are none, or no room.
std::optional<Continuation> continuation(const managed_runs::Run& run, const std::vector<workstreams::Event>& events,
                                         std::size_t room);

}  // namespace orvane::hooks
