/*
 * Keeps running figures on calls to models and turns them into a report. A finished call comes in
 * through record or record_rerank; both use count, which adds it to the recent runs and to the
 * totals of its workload, and record also updates the state of a role. Embeddings have such a
 * state, but no runs or totals. One lock guards all that changes: the public methods take it,
 * while count and record_role rely on their caller holding it. The tables say which members a
 * report must have to be read back.
 */
#include "llm/provider_health.h"

#include <algorithm>

#include "base/text.h"
#include "base/time.h"
#include "core/clip.h"
#include "core/sanitize.h"

namespace orvane::llm {

using record::defaulted;
using record::optional;
using record::required;

// --- Records -------------------------------------------------------------------------------------

const record::Names& names_of(HealthStatus) {
  using enum HealthStatus;
  // Reports are read back by these names, and case matters: `OK` is refused where `ok` is listed.
  static const record::Names names(
      "LlmHealthStatus",
      {{disabled, "disabled"}, {unknown, "unknown"}, {ok, "ok"}, {error, "error"}});
  return names;
}

const record::Names& names_of(RunOutcome) {
  using enum RunOutcome;
  static const record::Names names("LlmRunOutcome", {
                                                        {succeeded, "succeeded"},
                                                        {rate_limited, "rate-limited"},
                                                        {quota_exhausted, "quota-exhausted"},
                                                        {failed, "failed"},
                                                    });
  return names;
}

const record::Table& RoleHealth::table() {
  using R = RoleHealth;
  // Only `status` has to be present, so a role that was not set up can be as short as
  // `{"status":"disabled"}`.
  static const auto table = record::Table::of<R>(
      "ProviderRoleHealthSnapshot", {
                                        required<&R::status>("status"),
                                        optional<&R::provider>("provider"),
                                        optional<&R::model>("model"),
                                        optional<&R::dim>("dim"),
                                        optional<&R::last_call_at>("last_call_at"),
                                        optional<&R::last_success_at>("last_success_at"),
                                        optional<&R::last_error_at>("last_error_at"),
                                        optional<&R::last_error_status>("last_error_status"),
                                        optional<&R::last_error_message>("last_error_message"),
                                        optional<&R::missing_key>("missing_key"),
                                        optional<&R::retry_hint>("retry_hint"),
                                    });
  return table;
}

const record::Table& WorkloadHealth::table() {
  using W = WorkloadHealth;
  static const auto table =
      record::Table::of<W>("LlmWorkloadHealthSnapshot",
                           {
                               required<&W::workload>("workload"),
                               required<&W::calls>("calls"),
                               required<&W::successes>("successes"),
                               required<&W::errors>("errors"),
                               required<&W::latency_total_us>("latency_total_us"),
                               required<&W::latency_max_us>("latency_max_us"),
                               optional<&W::latency_p50_upper_us>("latency_p50_upper_us"),
                               optional<&W::latency_p95_upper_us>("latency_p95_upper_us"),
                               required<&W::estimated_input_tokens>("estimated_input_tokens"),
                               required<&W::estimated_output_tokens>("estimated_output_tokens"),
                               required<&W::reported_input_tokens>("reported_input_tokens"),
                               required<&W::reported_output_tokens>("reported_output_tokens"),
                               required<&W::usage_reported_calls>("usage_reported_calls"),
                               required<&W::status>("status"),
                               optional<&W::last_call_at>("last_call_at"),
                               optional<&W::last_success_at>("last_success_at"),
                               optional<&W::last_error_at>("last_error_at"),
                               optional<&W::last_error_class>("last_error_class"),
                               optional<&W::last_error_status>("last_error_status"),
                           });
  return table;
}

const record::Table& TaskHealth::table() {
  using T = TaskHealth;
  static const auto table =
      record::Table::of<T>("LlmTaskChainHealthSnapshot", {
                                                             required<&T::task>("task"),
                                                             required<&T::provider>("provider"),
                                                             required<&T::model>("model"),
                                                             required<&T::status>("status"),
                                                             required<&T::candidates>("candidates"),
                                                         });
  return table;
}

const record::Table& LlmRun::table() {
  using R = LlmRun;
  // `started_at_ms` is signed, and a report with -1 there can still be read.
  static const auto table =
      record::Table::of<R>("LlmRunRecord", {
                                               required<&R::workload>("workload"),
                                               required<&R::priority>("priority"),
                                               optional<&R::workspace>("workspace").left_out(),
                                               optional<&R::project>("project").left_out(),
                                               required<&R::started_at_ms>("started_at_ms"),
                                               required<&R::duration_ms>("duration_ms"),
                                               required<&R::outcome>("outcome"),
                                               optional<&R::status>("status").left_out(),
                                           });
  return table;
}

const record::Table& HealthReport::table() {
  using R = HealthReport;
  // Only `llm` and `embedding` must be present. A new member has to be optional or defaulted, or
  // else reports from older servers could no longer be read.
  static const auto table =
      record::Table::of<R>("ProviderHealthSnapshot",
                           {
                               required<&R::llm>("llm"),
                               defaulted<&R::llm_candidates>("llm_candidates"),
                               defaulted<&R::llm_workloads>("llm_workloads"),
                               optional<&R::llm_workloads_started_ms>("llm_workloads_started_ms"),
                               defaulted<&R::llm_task_chains>("llm_task_chains"),
                               optional<&R::llm_scheduler>("llm_scheduler").left_out(),
                               defaulted<&R::recent_runs>("recent_runs").left_out(),
                               required<&R::embedding>("embedding"),
                           });
  return table;
}

// --- Counting ------------------------------------------------------------------------------------

namespace {

// Shared by all workloads, so a busy one can push the runs of the others out.
constexpr std::size_t most_runs = 50;
constexpr std::size_t longest_message = 1024;

// The quota is checked before the status: a 429 of the class `quota_exhausted` doesn't count as
// `rate_limited`. An error without a status ends up as `failed`, since an empty optional never
// equals 429.
RunOutcome outcome_of(const LlmError* error) {
  if (!error) return RunOutcome::succeeded;
  if (error->failure_class() == FailureClass::quota_exhausted) return RunOutcome::quota_exhausted;
  return error->status() == 429 ? RunOutcome::rate_limited : RunOutcome::failed;
}

// The caller holds the lock. A success wipes what an earlier failure left, the missing key
// included. A failure leaves `last_success_at` alone, so the report still tells when the role last
// worked.
void record_role(RoleHealth& role, const LlmError* error) {
  role.last_call_at = rfc3339(now_micros());
  role.status = error ? HealthStatus::error : HealthStatus::ok;
  (error ? role.last_error_at : role.last_success_at) = role.last_call_at;
  // This matters for a success, which returns before the two are assigned again; an error
  // overwrites both.
  role.last_error_status.reset();
  role.last_error_message.reset();
  if (!error) {
    role.last_error_at.reset();
    role.missing_key.reset();
    return;
  }
  role.last_error_status = error->status();
  const bool speaks_for_itself =
      error->kind() == LlmError::Kind::provider || error->kind() == LlmError::Kind::not_configured;
  const std::string text = speaks_for_itself ? error->detail() : error->what();
  // Cleaned before it is cut: the other way round, the cut could split something the sanitizer
  // looks for and leave a piece that it no longer recognises.
  role.last_error_message = first_characters(Sanitizer().clean(text), longest_message);
}

// A hint is of use only where something is wrong.
RoleHealth shown(RoleHealth role) {
  // `role` is a copy, so the stored hint stays and shows up again with the next error.
  if (role.status != HealthStatus::error) role.retry_hint.reset();
  return role;
}

}  // namespace

std::uint64_t estimated_tokens(std::string_view text) {
  // Adding 3 rounds up: 4 characters give 1, 5 give (5 + 3) / 4 = 2, and an empty text gives 0.
  return (text::count_code_points(text) + 3) / 4;
}

std::uint64_t estimated_tokens(const Request& request) {
  std::size_t characters = text::count_code_points(request.system.value_or(""));
  for (const Message& message : request.messages)
    characters += text::count_code_points(message.text);
  // Rounded once, over the sum. A system text and two messages of one character each give (3 + 3)
  // / 4 = 1, where rounding them one by one would give 3.
  return (characters + 3) / 4;
}

std::int64_t ProviderHealth::now_millis() {
  return now_micros() / 1000;
}

void ProviderHealth::set_up(Workload role, const Model& model, std::string_view retry_hint) {
  const std::lock_guard guard(lock_);
  RoleHealth& health = roles_[role];
  // Replaces the whole entry, so setting up a role again forgets its times, errors and hint. For
  // the same reason expect_no_key has to come after set_up: its finding would be wiped otherwise.
  health = {.status = HealthStatus::unknown,
            .provider = std::string(model.name()),
            .model = std::string(model.model())};
  if (!retry_hint.empty()) health.retry_hint = retry_hint;
}

// Both steps happen under one lock, so no report shows the role updated but the call not yet
// counted. The role and `call.workload` may differ: a task that runs on the default model updates
// the role `unspecified`, yet counts under its own workload.
void ProviderHealth::record(Workload role, const Call& call, const Record& record) {
  const std::lock_guard guard(lock_);
  record_role(roles_[role], record.error);
  count(call, record);
}

void ProviderHealth::expect_no_key(Workload role, const std::string& variable) {
  const LlmError error(LlmError::Kind::not_configured, "it has no API key in " + variable);
  const std::lock_guard guard(lock_);
  RoleHealth& health = roles_[role];
  record_role(health, &error);
  // record_role noted the time of a call, but none was made. `last_error_at` keeps that time, and
  // no run is counted.
  health.last_call_at.reset();
  health.missing_key = variable;
}

void ProviderHealth::record_rerank(const Record& record) {
  const std::lock_guard guard(lock_);
  // No role is created here, so without this flag report would leave out the workloads on a server
  // that has a reranker but no language model.
  has_reranker_ = true;
  count({.workload = Workload::rerank}, record);
}

void ProviderHealth::count(const Call& call, const Record& record) {
  // A negative time becomes 0; the cast alone would turn -1 into a huge unsigned number.
  const auto micros = static_cast<std::uint64_t>(std::max<std::int64_t>(record.elapsed.count(), 0));
  const LlmError* const error = record.error;
  const auto status = error ? error->status() : std::nullopt;
  // Only the elapsed time is passed in, so the start is reckoned back from now: a call of 2500
  // microseconds has a duration of 2 and a start 2 milliseconds ago. Runs are thus ordered by when
  // they ended, not by when they started.
  runs_.push_front({.workload = std::string(record::name(call.workload)),
                    .priority = call.is_foreground() ? "foreground" : "background",
                    .workspace = call.scope.workspace,
                    .project = call.scope.project,
                    .started_at_ms = now_millis() - static_cast<std::int64_t>(micros / 1000),
                    .duration_ms = micros / 1000,
                    .outcome = outcome_of(error),
                    .status = status});
  // Each call adds a single run, so dropping a single one keeps the limit.
  if (runs_.size() > most_runs) runs_.pop_back();

  // The enumerator's number is the index, so `workloads_` must have a place for each Workload: its
  // size has to grow with the enum.
  auto& [health, times] = workloads_[static_cast<std::size_t>(call.workload)];
  ++health.calls;
  health.latency_total_us += micros;
  health.latency_max_us = std::max(health.latency_max_us, micros);
  times.add(record.elapsed);
  // Input is estimated for failed calls as well; output and reported tokens are added for
  // successes alone.
  health.estimated_input_tokens += record.estimated_input;
  health.last_call_at = rfc3339(now_micros());
  if (error) {
    ++health.errors;
    health.status = HealthStatus::error;
    health.last_error_at = health.last_call_at;
    health.last_error_class = error->class_name();
    health.last_error_status = status;
    return;
  }
  ++health.successes;
  // Unlike in record_role, the details of the last error stay, so a workload that is `ok` can
  // still show when and how it last failed.
  health.status = HealthStatus::ok;
  health.last_success_at = health.last_call_at;
  health.estimated_output_tokens += record.estimated_output;
  // Not each success comes with usage. An average of the reported tokens therefore has to be
  // divided by `usage_reported_calls`, not by `successes`.
  if (!record.usage) return;
  ++health.usage_reported_calls;
  health.reported_input_tokens += record.usage->input;
  health.reported_output_tokens += record.usage->output;
}

void ProviderHealth::set_up_embedding(std::string_view provider, std::string_view model,
                                      std::uint32_t dim) {
  const std::lock_guard guard(lock_);
  // Before this the status is `disabled`, the default; from here on it is `unknown` until a call
  // is recorded.
  embedding_ = {.status = HealthStatus::unknown,
                .provider = std::string(provider),
                .model = std::string(model),
                .dim = dim};
}

void ProviderHealth::record_embedding(const LlmError* error) {
  const std::lock_guard guard(lock_);
  record_role(embedding_, error);
}

HealthStatus ProviderHealth::status_of(Workload role) const {
  const std::lock_guard guard(lock_);
  // Looked up with find, as `[]` would add an entry for a role that nobody set up. Such a role
  // reads as `disabled`.
  const auto found = roles_.find(role);
  return found == roles_.end() ? HealthStatus::disabled : found->second.status;
}

HealthReport ProviderHealth::report() const {
  const std::lock_guard guard(lock_);
  // Everything is copied under the lock, so the report shows a single moment and can be used
  // without the lock later. Of the roles only `unspecified` goes into it; the status of a task's
  // own model comes from status_of.
  HealthReport report{.recent_runs = {runs_.begin(), runs_.end()}, .embedding = shown(embedding_)};
  if (const auto role = roles_.find(Workload::unspecified); role != roles_.end())
    report.llm = shown(role->second);
  // With neither a model nor a reranker the list of workloads stays empty, rather than showing ten
  // entries of zeros. Recorded embeddings don't change that.
  if (roles_.empty() && !has_reranker_) return report;
  report.llm_workloads_started_ms = started_ms_;
  for (std::size_t i = 0; i < workloads_.size(); ++i) {
    WorkloadHealth& health = report.llm_workloads.emplace_back(workloads_[i].health);
    // count doesn't set this member, so the stored entries all carry the default; the index tells
    // which workload each one is.
    health.workload = static_cast<Workload>(i);
    // Worked out for the copy alone: the percentiles in the stored entry stay empty.
    health.latency_p50_upper_us = workloads_[i].times.percentile(50);
    health.latency_p95_upper_us = workloads_[i].times.percentile(95);
  }
  return report;
}

}  // namespace orvane::llm
