// Several models that stand in for each other: the first that answers.
#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "llm/error.h"
#include "llm/model.h"

namespace orvane::llm {

// One that fails is left out for a while, so that nobody waits for it again and again: after a
// passing failure from half a minute to an hour, as it asks; longer when its account is empty. A
// question that fails for good would fail with the others too, and ends the call: for good only
// when nobody before was merely away.
class Chain : public Model {
 public:
  using Clock = std::chrono::steady_clock;

  // In the order in which they are asked.
  Chain(std::vector<std::shared_ptr<Model>> models, std::chrono::seconds quota_cooldown,
        std::function<Clock::time_point()> now = Clock::now);

  std::string_view name() const override;
  std::string_view model() const override;
  Completion complete(const Request& request, const Call& call) override;
  JsonCompletion complete_json(const Request& request, const json::Value& schema,
                               const Call& call) override;
  std::vector<CandidateHealth> candidates() const override;

 private:
  struct Candidate {
    std::shared_ptr<Model> model;
    CandidateHealth health;
    // While it lies ahead, the candidate is left out.
    Clock::time_point open_until{};
    FailureClass reason = FailureClass::transient;
    bool is_unreachable = false;
  };
  // What is told when all have failed.
  struct Failures;

  template <class Ask>
  auto first_answer(Ask ask);
  bool is_left_out(std::size_t position, Failures& failures) const;
  void record_success(std::size_t position);
  void record_failure(std::size_t position, const LlmError& error, Failures& failures);
  std::chrono::milliseconds cooldown_after(const LlmError& error) const;

  const std::chrono::seconds quota_cooldown_;
  const std::function<Clock::time_point()> now_;
  mutable std::mutex lock_;  // never held while a model is asked
  std::vector<Candidate> candidates_;
  std::optional<std::size_t> selected_;
};

}  // namespace orvane::llm
