// A model's answer that is a record, asked for again when something passed that stood in its way.
#pragma once

#include <chrono>

#include "llm/structured.h"

namespace orvane::consolidate {

// Waits before the next attempt. Returns false when there should be none.
bool wait_for_retry(const LlmError& error, int attempts, std::chrono::milliseconds usual_wait,
                    const std::stop_token& stop);

// Throws what the model throws.
template <record::Record Answer>
Answer ask(llm::Model& model, const llm::Request& request, const llm::Call& call,
           std::chrono::milliseconds usual_wait = std::chrono::seconds(2)) {
  for (int attempt = 1;; ++attempt) {
    try {
      return llm::complete_structured<Answer>(model, request, call);
    } catch (const LlmError& error) {
      if (!wait_for_retry(error, attempt, usual_wait, call.stop)) throw;
    }
  }
}

}  // namespace orvane::consolidate
