/*
 * Decides whether a failed model call deserves another attempt and, if so, sleeps until it is due.
 * The loop in ask() calls this from its catch block and rethrows the error when the answer is
 * false.
 */
#include "knowledge/ask.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/log.h"
#include "base/pause.h"

namespace orvane::knowledge {
namespace {

constexpr log::Target log_consolidator{"orvane_consolidate::consolidator"};

// Counts the first attempt too: after the third failure there is no further wait, so one question
// waits twice at most.
constexpr int most_attempts = 3;
constexpr auto long_attempt = std::chrono::minutes(1);
constexpr std::chrono::milliseconds longest_wait = std::chrono::seconds(32);

}  // namespace

bool wait_for_retry(const LlmError& error, int attempts, std::chrono::steady_clock::duration took,
                    std::chrono::milliseconds usual_wait, const llm::Call& call) {
  // A chain of providers has its own times before it asks one of them again.
  const bool is_of_one =
      error.kind() == LlmError::Kind::http || error.kind() == LlmError::Kind::provider;
  if (attempts >= most_attempts || took >= long_attempt || error.is_late() || !is_of_one ||
      error.failure_class() != FailureClass::transient)
    return false;
  // A wait named by the error goes before the usual one, and both are capped: a retry_after of 90
  // s becomes 32 s.
  const auto wait = std::min(error.retry_after().value_or(usual_wait), longest_wait);
  log_consolidator.warn(
      fmt::format("{} hit a transient LLM error; retrying shortly", record::name(call.workload)),
      {{"attempt", attempts},
       {"max", most_attempts},
       {"wait_ms", wait.count()},
       {"error_class", error.class_name()},
       {"error_status", error.status().value_or(0)}});
  return pause_for(wait, call.stop);
}

}  // namespace orvane::knowledge
