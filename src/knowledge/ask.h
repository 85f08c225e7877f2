// A model's answer that is a record, asked for again when something passed that stood in its way.
#pragma once

#include <chrono>

#include "llm/structured.h"

namespace orvane::knowledge {

// Waits before the next attempt. Returns false when there should be none, such as after one that
// took minutes: the next would do so too, is paid for, and others wait.
bool wait_for_retry(const LlmError& error, int attempts, std::chrono::steady_clock::duration took,
                    std::chrono::milliseconds usual_wait, const llm::Call& call);

// Throws what the model throws.
template <record::Record Answer>
Answer ask(llm::Model& model, const llm::Request& request, const llm::Call& call,
           std::chrono::milliseconds usual_wait = std::chrono::seconds(2)) {
  for (int attempt = 1;; ++attempt) {
    const auto begin = std::chrono::steady_clock::now();
    try {
      return llm::complete_structured<Answer>(model, request, call);
    } catch (const LlmError& error) {
      const auto took = std::chrono::steady_clock::now() - begin;
      if (!wait_for_retry(error, attempt, took, usual_wait, call)) throw;
    }
  }
}

}  // namespace orvane::knowledge
