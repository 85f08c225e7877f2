/*
 * Judges from an error whether work should be tried again, how often and how soon, and whether
 * other work should stop too. The error is looked for along the whole chain, so a wrapped one is
 * judged like a bare one. An exception of no known type gets the mildest answer: no refusal, not
 * bound to come back, the usual attempts. Nothing is remembered between calls; the caller counts.
 */
#include "knowledge/retry.h"

#include <algorithm>

#include "base/error.h"
#include "knowledge/error.h"
#include "wiki/admission.h"

namespace orvane::knowledge {

bool is_unreached(const std::exception& error) {
  const auto* llm = find_in_chain<LlmError>(error);
  return llm && llm->is_unreachable();
}

const LlmError* refusal_of_all(const std::exception& error) {
  const auto* llm = find_in_chain<LlmError>(error);
  if (!llm) return nullptr;
  // An error without a status becomes 0 and so lies outside 401 to 404.
  const int status = llm->status().value_or(0);
  const bool is_about_account = llm->failure_class() == FailureClass::quota_exhausted ||
                                llm->kind() == LlmError::Kind::auth ||
                                llm->kind() == LlmError::Kind::not_configured;
  return is_about_account || (status >= 401 && status <= 404) ? llm : nullptr;
}

bool refuses_everybody(const LlmError& refusal, int in_a_row) {
  constexpr int forbidden = 403;
  // A 401 counts for everybody the first time; a 403 without an exhausted quota only from the
  // second in a row.
  return in_a_row > 1 || refusal.status() != forbidden ||
         refusal.failure_class() == FailureClass::quota_exhausted;
}

bool comes_back(const std::exception& error) {
  // An LLM error in the chain settles the matter, even if errors of the other kinds are there too.
  if (const auto* llm = find_in_chain<LlmError>(error))
    return llm->failure_class() == FailureClass::permanent;
  if (const auto* webhook = find_in_chain<AdmissionError>(error))
    return webhook->kind() == AdmissionError::Kind::refused;
  const auto* own = find_in_chain<ConsolidateError>(error);
  if (!own) return false;
  using enum ConsolidateError::Kind;
  // These two may end differently on a later try; the other kinds are taken to last.
  return own->kind() != session_page_contended && own->kind() != session_not_found;
}

int most_attempts(const std::exception& error, int usual) {
  constexpr int slow = 2;
  const auto* llm = find_in_chain<LlmError>(error);
  return llm && llm->is_late() ? std::min(slow, usual) : usual;
}

std::chrono::seconds pause_after(int attempts, std::chrono::seconds first) {
  // Doubles each time: from 30 seconds, attempts 1, 2 and 3 give 30, 60 and 120. The clamp
  // prevents a negative shift at 0 attempts and ends the growth at 1024 times the first pause.
  return first * (1 << std::clamp(attempts - 1, 0, 10));
}

}  // namespace orvane::knowledge
