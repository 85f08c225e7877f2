/*
 * Asks a list of models in order until one answers, and leaves out those that failed lately until
 * their cooldown ends. A passing failure or an empty account opens a candidate's circuit and moves
 * the question on; a permanent failure ends the search. Each question gathers its own `Failures`,
 * from which the final error is made, while the health of the candidates is shared by all
 * questions under `lock_`. The lock is not held while a model is asked, so several questions may
 * reach the same candidate at once.
 */
#include "llm/chain.h"

#include <algorithm>
#include <fmt/format.h>
#include <fmt/ranges.h>

#include "base/log.h"
#include "base/time.h"

namespace orvane::llm {
namespace {

using namespace std::chrono_literals;
using std::chrono::milliseconds;

constexpr log::Target log_fallback{"orvane_llm::fallback"};
constexpr milliseconds shortest_cooldown = 30s;
constexpr milliseconds longest_cooldown = 1h;

}  // namespace

// What became of one question. Candidates that were skipped add a line but do not count as
// attempted, so there may be more lines than attempts.
struct Chain::Failures {
  std::size_t attempted = 0;
  std::vector<std::string> lines;
  bool all_unreachable = true;
  bool is_late = false;  // one of them
  // Those whose accounts are empty: when they may be asked again.
  std::vector<Clock::time_point> quota_ends;
  bool has_final = false;  // the last one refused for good
  std::optional<std::uint16_t> final_status{};

  LlmError error(Clock::time_point now) const {
    const std::string summary = fmt::to_string(fmt::join(lines, "; "));
    LlmError::Circumstances circumstances{.failure_class = FailureClass::transient,
                                          .status = final_status,
                                          .attempted = attempted,
                                          .is_late = is_late};
    // This must come first: with no candidates `all_unreachable` is still true, and `quota_ends`
    // is empty.
    if (lines.empty()) {
      circumstances.failure_class = FailureClass::permanent;
      return LlmError(LlmError::Kind::all_candidates_failed, summary, circumstances);
    }
    if (all_unreachable)
      return LlmError(LlmError::Kind::fallback_transport_unreachable, summary, circumstances);
    // Quota is the verdict only if it explains each line but a final refusal. One empty account
    // and one timeout give 1 + 0 < 2, a general failure; an empty account and a refusal give 1 + 1
    // = 2 and go on. It also ensures that `quota_ends` has an entry for `minmax`, as a final
    // refusal is never the only line here.
    if (quota_ends.size() + has_final < lines.size())
      return LlmError(LlmError::Kind::all_candidates_failed, summary, circumstances);
    const auto [first, last] = std::ranges::minmax(quota_ends);
    const auto until = [&](Clock::time_point end) {
      // A cooldown may have ended while later candidates were asked; the wait is then zero, not
      // negative.
      return std::max(0ms, std::chrono::duration_cast<milliseconds>(end - now));
    };
    circumstances.failure_class = FailureClass::quota_exhausted;
    // With accounts back in 10 and 60 minutes, a retry makes sense after 10, while all of them are
    // back after 60.
    circumstances.retry_after = until(first);
    circumstances.restart_after = until(last);
    return LlmError(LlmError::Kind::fallback_quota_exhausted, summary, circumstances);
  }
};

Chain::Chain(std::vector<std::shared_ptr<Model>> models, std::chrono::seconds quota_cooldown,
             std::function<Clock::time_point()> now)
    : quota_cooldown_(quota_cooldown), now_(std::move(now)) {
  for (std::shared_ptr<Model>& model : models) {
    // The names are copied before the model is moved into the candidate.
    CandidateHealth health{.provider = std::string(model->name()),
                           .model = std::string(model->model())};
    candidates_.push_back({.model = std::move(model), .health = std::move(health)});
  }
}

// The first candidate stands for the chain, even while another one answers.
std::string_view Chain::name() const {
  return candidates_.empty() ? "fallback-chain-empty" : candidates_.front().model->name();
}
std::string_view Chain::model() const {
  return candidates_.empty() ? "" : candidates_.front().model->model();
}

// Only an LlmError leads to the next candidate. Any other exception leaves the chain at once and
// changes no candidate's health.
template <class Ask>
auto Chain::first_answer(Ask ask) {
  Failures failures;
  for (std::size_t position = 0; position < candidates_.size(); ++position) {
    if (is_left_out(position, failures)) continue;
    ++failures.attempted;
    try {
      auto answer = ask(*candidates_[position].model);
      record_success(position);
      return answer;
    } catch (const LlmError& error) {
      // This comes before the checks below, which rely on the line that it adds.
      record_failure(position, error, failures);
      if (error.failure_class() != FailureClass::permanent) continue;
      // Nobody was skipped or failed before this one, so its own error tells more than a summary.
      if (failures.lines.size() == 1) throw;
      // Those before it were only away: one of them may take the question when it is back.
      failures.has_final = true;
      // The status is kept for the summary error, which is not permanent although this refusal
      // was.
      failures.final_status = error.status();
      failures.lines.back() += ": " + error.detail();
      break;
    }
  }
  throw failures.error(now_());
}

Completion Chain::complete(const Request& request, const Call& call) {
  return first_answer([&](Model& model) { return model.complete(request, call); });
}

JsonCompletion Chain::complete_json(const Request& request, const json::Value& schema,
                                    const Call& call) {
  return first_answer([&](Model& model) { return model.complete_json(request, schema, call); });
}

// Also notes the skip in `failures`, so that the final error can tell why nobody was asked.
bool Chain::is_left_out(std::size_t position, Failures& failures) const {
  const std::lock_guard guard(lock_);
  const Candidate& candidate = candidates_[position];
  if (now_() >= candidate.open_until) return false;
  failures.lines.push_back(fmt::format("{}/{}: skipped (circuit open: {})",
                                       candidate.health.provider, candidate.health.model,
                                       record::name(candidate.reason)));
  // A skipped candidate counts with the cause that opened its circuit: if all were unreachable
  // then, the chain still reports a transport failure.
  failures.all_unreachable &= candidate.is_unreachable;
  if (candidate.reason == FailureClass::quota_exhausted)
    failures.quota_ends.push_back(candidate.open_until);
  return true;
}

// The service's wish is kept within bounds. Without quota trouble, 5s becomes 30s and 2h becomes
// 1h. With a usual quota cooldown of 10 minutes, a wish of 1 minute gives 10 and one of 2 hours
// gives 1 hour; a usual cooldown above 1 hour is itself the upper bound.
milliseconds Chain::cooldown_after(const LlmError& error) const {
  const auto wish = error.retry_after();
  if (error.failure_class() == FailureClass::quota_exhausted) {
    const milliseconds usual = quota_cooldown_;
    return std::min(std::max(wish.value_or(usual), usual), std::max(usual, longest_cooldown));
  }
  return std::clamp(wish.value_or(shortest_cooldown), shortest_cooldown, longest_cooldown);
}

// Updates both the shared health and the question's own record. A permanent failure opens no
// circuit, because it may lie in the question and not in the candidate.
void Chain::record_failure(std::size_t position, const LlmError& error, Failures& failures) {
  const FailureClass failure_class = error.failure_class();
  const auto now = now_();
  const std::lock_guard guard(lock_);
  Candidate& candidate = candidates_[position];
  CandidateHealth& health = candidate.health;
  health.last_error_at = rfc3339(now_micros());
  health.last_error_class = error.class_name();
  health.last_error_status = error.status();
  failures.all_unreachable &= error.is_unreachable();
  failures.is_late |= error.is_late();
  failures.lines.push_back(fmt::format("{}/{}: {}{}", health.provider, health.model,
                                       error.class_name(),
                                       error.status() ? fmt::format(" {}", *error.status()) : ""));
  if (failure_class == FailureClass::permanent) {
    log_fallback.debug("llm fallback candidate failed deterministically; the chain stops here",
                       {{"provider", health.provider},
                        {"model", health.model},
                        {"position", position},
                        {"error_class", error.class_name()},
                        {"error_status", error.status().value_or(0)}});
    return;
  }

  // Another question may have opened the circuit while this one waited for its answer.
  const bool was_open = now < candidate.open_until;
  const milliseconds cooldown = cooldown_after(error);
  // The later end wins, together with its reason: a 30s cooldown does not shorten an hour that is
  // already running.
  if (now + cooldown >= candidate.open_until) {
    candidate.open_until = now + cooldown;
    candidate.reason = failure_class;
    candidate.is_unreachable = error.is_unreachable();
  }
  const bool is_empty = failure_class == FailureClass::quota_exhausted;
  if (is_empty) failures.quota_ends.push_back(candidate.open_until);
  // One warning for each opening is enough; questions that were under way at the time stay quiet.
  if (was_open) return;
  log_fallback.warn(is_empty ? "llm fallback candidate is out of credit or quota; skipping it "
                               "until its quota cooldown ends, then probing it again"
                             : "llm fallback candidate failed; skipping it until its cooldown ends",
                    {{"provider", health.provider},
                     {"model", health.model},
                     {"position", position},
                     {"error_class", error.class_name()},
                     {"error_status", error.status().value_or(0)},
                     {"cooldown_secs", cooldown / 1s}});
}

void Chain::record_success(std::size_t position) {
  const std::lock_guard guard(lock_);
  Candidate& candidate = candidates_[position];
  candidate.health.last_success_at = rfc3339(now_micros());
  // A success ends a cooldown at once, even one begun by another question meanwhile. `reason` may
  // stay, as it is read only while the circuit is open.
  candidate.open_until = {};
  candidate.is_unreachable = false;
  // Before the first success position 0 is assumed, so a first answer from the first candidate is
  // not logged, but a change to another and the way back are.
  if (selected_.value_or(0) != position)
    log_fallback.info("llm fallback chain now answering from this candidate",
                      {{"provider", candidate.health.provider},
                       {"model", candidate.health.model},
                       {"position", position}});
  selected_ = position;
}

std::vector<CandidateHealth> Chain::candidates() const {
  const auto now = now_();
  const std::lock_guard guard(lock_);
  std::vector<CandidateHealth> all;
  for (const Candidate& candidate : candidates_) {
    CandidateHealth& health = all.emplace_back(candidate.health);
    // The copy was just appended, so `all.size() - 1` is its position. Before the first success
    // `selected_` is empty and equals none.
    health.last_selected = selected_ == all.size() - 1;
    if (now >= candidate.open_until) continue;
    // `open_until` belongs to `Clock`; what is left of it is added to the current time to give a
    // date.
    const auto left =
        std::chrono::duration_cast<std::chrono::microseconds>(candidate.open_until - now);
    health.circuit_open_until = rfc3339(now_micros() + left.count());
    health.circuit_reason = record::name(candidate.reason);
  }
  return all;
}

}  // namespace orvane::llm
