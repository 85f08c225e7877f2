#include "llm/chains.h"

#include <atomic>
#include <fmt/format.h>

#include "base/either_stop.h"
#include "base/time.h"

namespace orvane::llm {

class Chains::Served : public Model {
 public:
  Served(Chains& chains, Workload role, std::shared_ptr<Model> model)
      : chains_(chains), role_(role), model_(std::move(model)) {}

  std::string_view name() const override { return model_->name(); }
  std::string_view model() const override { return model_->model(); }
  std::vector<CandidateHealth> candidates() const override { return model_->candidates(); }
  Micros answered_at() const { return answered_at_; }

  Completion complete(const Request& request, const Call& call) override {
    return recorded(
        call, estimated_tokens(request),
        [&](const Call& current) { return model_->complete(cleaned(request), current); },
        [](const Completion& answer) { return estimated_tokens(answer.text); });
  }
  JsonCompletion complete_json(const Request& request, const json::Value& schema,
                               const Call& call) override {
    return recorded(
        call, estimated_tokens(request) + estimated_tokens(json::write(schema)),
        [&](const Call& current) {
          return model_->complete_json(cleaned(request), schema, current);
        },
        [](const JsonCompletion& answer) { return estimated_tokens(json::write(answer.value)); });
  }

 private:
  Request cleaned(Request request) const {
    if (request.system) request.system = chains_.sanitizer_.clean(*request.system);
    for (Message& message : request.messages) message.text = chains_.sanitizer_.clean(message.text);
    return request;
  }

  template <class Ask, class Estimate>
  std::invoke_result_t<Ask, const Call&> recorded(const Call& given, std::uint64_t estimated_input,
                                                  Ask ask, Estimate estimate) {
    const EitherStop stop(given.stop, chains_.stopping_.get_token());
    Call call = given;
    call.stop = stop.token();

    const Scheduler::Turn turn = chains_.scheduler_.wait(call);
    const auto start = std::chrono::steady_clock::now();
    ProviderHealth::Record record{.estimated_input = estimated_input};
    const auto end = [&] {
      record.elapsed = std::chrono::duration_cast<std::chrono::microseconds>(
          std::chrono::steady_clock::now() - start);
      chains_.health_.record(role_, call, record);
    };
    try {
      auto answer = ask(call);
      record.estimated_output = estimate(answer);
      record.usage = answer.usage;
      answered_at_ = now_micros();
      end();
      return answer;
    } catch (const LlmError& error) {
      record.error = &error;
      end();
      throw;
    }
  }

  Chains& chains_;
  const Workload role_;
  const std::shared_ptr<Model> model_;
  std::atomic<Micros> answered_at_ = 0;
};

digest::Sha256 Models::route(Workload workload) const {
  auto found = routes.find(workload);
  if (found == routes.end()) found = routes.find(Workload::unspecified);
  return found == routes.end() ? digest::Sha256{} : found->second;
}

Chains::Chains(Models models, SchedulerLimits limits, Sanitizer sanitizer)
    : sanitizer_(std::move(sanitizer)), scheduler_(limits) {
  if (const auto& primary = models.primary)
    serve(Workload::unspecified, primary,
          fmt::format("orvane llm-test --server   # server provider: {} / {}", primary->name(),
                      primary->model()));
  for (auto& [task, model] : models.tasks) serve(task, std::move(model));
}

Chains::~Chains() = default;

void Chains::serve(Workload role, std::shared_ptr<Model> model, std::string_view retry_hint) {
  health_.set_up(role, *model, retry_hint);
  served_[role] = std::make_unique<Served>(*this, role, std::move(model));
}

Chains::Served* Chains::serving(Workload workload) const {
  auto found = served_.find(workload);
  if (found == served_.end()) found = served_.find(Workload::unspecified);
  return found == served_.end() ? nullptr : found->second.get();
}

Model* Chains::find(Workload workload) const {
  return serving(workload);
}

Micros Chains::answered_at(Workload workload) const {
  const Served* const model = serving(workload);
  return model ? model->answered_at() : 0;
}

HealthReport Chains::health() const {
  HealthReport report = health_.report();
  if (served_.empty()) return report;
  report.llm_scheduler = scheduler_.report();
  for (const auto& [role, model] : served_) {
    if (role == Workload::unspecified)
      report.llm_candidates = model->candidates();
    else
      report.llm_task_chains.push_back({role, std::string(model->name()),
                                        std::string(model->model()), health_.status_of(role),
                                        model->candidates()});
  }
  return report;
}

}  // namespace orvane::llm
