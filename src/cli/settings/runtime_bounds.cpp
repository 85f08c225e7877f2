#include "cli/settings/runtime_bounds.h"

#include <charconv>

namespace orvane::cli {

RuntimeBounds runtime_bounds(const ProcessEnv& env) {
  return {
      .worker_threads = parse_thread_bound(env.var("ORVANE_WORKER_THREADS").value_or(""), 256),
      .max_blocking_threads =
          parse_thread_bound(env.var("ORVANE_MAX_BLOCKING_THREADS").value_or(""), 512),
  };
}

std::optional<std::size_t> parse_thread_bound(std::string_view value, std::size_t maximum) {
  std::size_t number = 0;
  const char* const end = value.data() + value.size();
  const auto [stop, error] = std::from_chars(value.data(), end, number);
  if (error != std::errc() || stop != end || number == 0 || number > maximum) return std::nullopt;
  return number;
}

}  // namespace orvane::cli
