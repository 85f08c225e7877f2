#include "llm/chains.h"

#include <gtest/gtest.h>

#include "llm/test_model.h"

namespace orvane::llm {
namespace {

TEST(ChainsTest, TellOfEachCallWithoutItsTexts) {
  const std::string key = "sk-" + std::string(20, 'x');
  const LlmError limit(LlmError::Kind::provider, "slow down, " + key,
                       {.failure_class = FailureClass::transient, .status = 429});
  Chains chains(
      {.primary = std::make_shared<TestModel>(std::vector<TestModel::Answer>{limit, "fine"}),
       .tasks = {
           {Workload::rerank, std::make_shared<TestModel>(std::vector<TestModel::Answer>{"ok"})}}});
  Model& model = *chains.find(Workload::lint);
  const Request request{.messages = {{Role::user, "the prompt"}}};
  EXPECT_THROW(model.complete(request, {.workload = Workload::lint}), LlmError);

  HealthReport report = chains.health();
  EXPECT_EQ(report.llm.status, HealthStatus::error);
  EXPECT_EQ(report.llm.retry_hint, "orvane llm-test --server   # server provider: test / m");
  EXPECT_EQ(report.llm.last_error_message->find(key), std::string::npos);
  EXPECT_EQ(report.recent_runs.at(0).outcome, RunOutcome::rate_limited);
  EXPECT_EQ(report.llm_workloads.at(6).last_error_class, "provider");

  model.complete(request, {.workload = Workload::lint});
  chains.find(Workload::rerank)->complete_json(request, nullptr, {.workload = Workload::rerank});
  report = chains.health();
  EXPECT_EQ(report.llm.status, HealthStatus::ok);
  EXPECT_FALSE(report.llm.last_error_message);
  EXPECT_EQ(report.llm_workloads.at(6).calls, 2u);
  EXPECT_EQ(report.llm_workloads.at(6).last_error_class, "provider");
  EXPECT_EQ(report.llm_workloads.at(2).reported_input_tokens, 10u);
  EXPECT_EQ(report.llm_task_chains.at(0).status, HealthStatus::ok);
  EXPECT_EQ(report.recent_runs.at(0).priority, "foreground");
  EXPECT_EQ(json::write(record::to_json(report)).find("the prompt"), std::string::npos);
}

TEST(ChainsTest, CountNoCallThatWasStopped) {
  Chains chains({.primary = std::make_shared<TestModel>(std::vector<TestModel::Answer>{"fine"})});
  std::stop_source stop;
  stop.request_stop();
  EXPECT_THROW(chains.find(Workload::lint)->complete({}, {.stop = stop.get_token()}), Stopped);
  EXPECT_EQ(chains.health().llm.status, HealthStatus::unknown);
  EXPECT_EQ(chains.health().llm_scheduler->in_flight_background, 0u);
  EXPECT_FALSE(Chains(Models{}).find(Workload::lint));
}

TEST(ProviderHealthTest, KnowsHowLongCallsTake) {
  ProviderHealth health;
  for (const auto elapsed : {1000, 12'000'000, 900, 2000})
    health.record_rerank({.elapsed = std::chrono::microseconds(elapsed)});
  const WorkloadHealth rerank = health.report().llm_workloads.at(2);
  EXPECT_EQ(rerank.latency_p50_upper_us, 1000u);
  EXPECT_FALSE(rerank.latency_p95_upper_us);
  EXPECT_EQ(health.report().llm.status, HealthStatus::disabled);
}

}  // namespace
}  // namespace orvane::llm
