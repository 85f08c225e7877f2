// How many threads the server may start, where the user has said so.
#pragma once

#include <cstddef>
#include <optional>
#include <string_view>

#include "base/process_env.h"

namespace orvane::cli {

// Absent bounds mean the defaults.
struct RuntimeBounds {
  std::optional<std::size_t> worker_threads;        // ORVANE_WORKER_THREADS, 1 to 256
  std::optional<std::size_t> max_blocking_threads;  // ORVANE_MAX_BLOCKING_THREADS, 1 to 512
};

RuntimeBounds runtime_bounds(const ProcessEnv& env);

// A number from 1 to `maximum`, in digits alone. Anything else is as good as not set.
std::optional<std::size_t> parse_thread_bound(std::string_view value, std::size_t maximum);

}  // namespace orvane::cli
