#include "consolidate/ask.h"

#include <algorithm>
#include <condition_variable>
#include <mutex>

#include "base/log.h"

namespace orvane::consolidate {
namespace {

constexpr log::Target log_consolidator{"orvane_consolidate::consolidator"};

constexpr int most_attempts = 3;
constexpr std::chrono::milliseconds longest_wait = std::chrono::seconds(32);

}  // namespace

bool wait_for_retry(const LlmError& error, int attempts, std::chrono::milliseconds usual_wait,
                    const std::stop_token& stop) {
  // A chain of providers has its own times before it asks one of them again.
  const bool is_of_one =
      error.kind() == LlmError::Kind::http || error.kind() == LlmError::Kind::provider;
  if (attempts >= most_attempts || !is_of_one || error.failure_class() != FailureClass::transient)
    return false;
  const auto wait = std::min(error.retry_after().value_or(usual_wait), longest_wait);
  log_consolidator.warn("consolidation hit a transient LLM error; retrying shortly",
                        {{"attempt", attempts},
                         {"max", most_attempts},
                         {"wait_ms", wait.count()},
                         {"error_class", error.class_name()},
                         {"error_status", error.status().value_or(0)}});
  std::mutex lock;
  std::condition_variable_any never;
  std::unique_lock guard(lock);
  never.wait_for(guard, stop, wait, [] { return false; });
  return !stop.stop_requested();
}

}  // namespace orvane::consolidate
