// How the providers of language models and embeddings have done since the server started: what
// operators see in its status. Nothing of a prompt, an answer or a key is kept.
#pragma once

#include <array>
#include <chrono>
#include <cstdint>
#include <deque>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "core/latency_histogram.h"
#include "llm/error.h"
#include "llm/model.h"
#include "llm/scheduler.h"

namespace orvane::llm {

enum class HealthStatus { disabled, unknown, ok, error };
const record::Names& names_of(HealthStatus);

// Of the default model, of embeddings, or of a task's own model.
struct RoleHealth {
  HealthStatus status = HealthStatus::disabled;
  std::optional<std::string> provider;
  std::optional<std::string> model;
  std::optional<std::uint32_t> dim;  // of embeddings
  std::optional<std::string> last_call_at;
  std::optional<std::string> last_success_at;
  std::optional<std::string> last_error_at;
  std::optional<std::uint16_t> last_error_status;
  std::optional<std::string> last_error_message;
  std::optional<std::string> missing_key;  // the variable that should hold it; until a call succeeds
  std::optional<std::string> retry_hint;   // a command that tries it again

  static const record::Table& table();
};

struct WorkloadHealth {
  Workload workload = Workload::unspecified;
  std::uint64_t calls = 0;
  std::uint64_t successes = 0;
  std::uint64_t errors = 0;
  std::uint64_t latency_total_us = 0;
  std::uint64_t latency_max_us = 0;
  std::optional<std::uint64_t> latency_p50_upper_us;  // nothing above ten seconds
  std::optional<std::uint64_t> latency_p95_upper_us;
  std::uint64_t estimated_input_tokens = 0;
  std::uint64_t estimated_output_tokens = 0;
  std::uint64_t reported_input_tokens = 0;
  std::uint64_t reported_output_tokens = 0;
  std::uint64_t usage_reported_calls = 0;
  HealthStatus status = HealthStatus::unknown;
  std::optional<std::string> last_call_at;
  std::optional<std::string> last_success_at;
  std::optional<std::string> last_error_at;
  std::optional<std::string> last_error_class;
  std::optional<std::uint16_t> last_error_status;

  static const record::Table& table();
};

struct TaskHealth {
  Workload task = Workload::unspecified;
  std::string provider;
  std::string model;
  HealthStatus status = HealthStatus::unknown;
  std::vector<CandidateHealth> candidates;

  static const record::Table& table();
};

enum class RunOutcome { succeeded, rate_limited, quota_exhausted, failed };
const record::Names& names_of(RunOutcome);

struct LlmRun {
  std::string workload;
  std::string priority;
  std::optional<std::string> workspace;
  std::optional<std::string> project;
  std::int64_t started_at_ms = 0;
  std::uint64_t duration_ms = 0;
  RunOutcome outcome = RunOutcome::succeeded;
  std::optional<std::uint16_t> status;

  static const record::Table& table();
};

struct HealthReport {
  RoleHealth llm;
  std::vector<CandidateHealth> llm_candidates;
  std::vector<WorkloadHealth> llm_workloads;
  std::optional<std::uint64_t> llm_workloads_started_ms;
  std::vector<TaskHealth> llm_task_chains;
  std::optional<SchedulerReport> llm_scheduler;
  std::vector<LlmRun> recent_runs;  // the newest first
  RoleHealth embedding;

  static const record::Table& table();
};

// Roughly four characters each.
std::uint64_t estimated_tokens(std::string_view text);
std::uint64_t estimated_tokens(const Request& request);

// Any thread may record and read.
class ProviderHealth {
 public:
  // A call that has ended. Without an error it was a success.
  struct Record {
    std::chrono::microseconds elapsed{};
    std::uint64_t estimated_input = 0;
    std::uint64_t estimated_output = 0;
    std::optional<Usage> usage{};
    const LlmError* error = nullptr;
  };

  // The default model has the role `unspecified`, a task's own one that of the task.
  void set_up(Workload role, const Model& model, std::string_view retry_hint = {});
  void record(Workload role, const Call& call, const Record& record);
  // Rerankers that are no language model count under `rerank`, and under no role.
  void record_rerank(const Record& record);

  // Before its first call: that will fail, as `variable` holds no key.
  void expect_no_key(Workload role, const std::string& variable);

  void set_up_embedding(std::string_view provider, std::string_view model, std::uint32_t dim);
  // Without an error it was a success.
  void record_embedding(const LlmError* error);

  // What the models themselves know is missing: see Chains::health.
  HealthReport report() const;
  HealthStatus status_of(Workload role) const;

 private:
  struct Counts {
    WorkloadHealth health;
    LatencyHistogram times{};
  };
  void count(const Call& call, const Record& record);

  const std::uint64_t started_ms_ = static_cast<std::uint64_t>(now_millis());
  mutable std::mutex lock_;
  std::map<Workload, RoleHealth> roles_;
  RoleHealth embedding_;
  std::array<Counts, 10> workloads_;
  std::deque<LlmRun> runs_;
  bool has_reranker_ = false;

  static std::int64_t now_millis();
};

}  // namespace orvane::llm
