// What a run has brought of its agent's transcript, as the workstream keeps it: without secrets, and with what the server
// adds when the run is over.
#pragma once

#include <stdexcept>

#include "core/sanitize.h"
#include "hooks/workstream_requests.h"

namespace orvane::hooks {

// None of the run's. The text names it.
struct UnfitEvent : std::runtime_error {
  using std::runtime_error::runtime_error;
};

// Throws an UnfitEvent, and an UnknownSessionIdentity.
managed_runs::Yield yield_of(FinishRun finish, const managed_runs::Run& run, const Sanitizer& sanitizer);

}  // namespace orvane::hooks
