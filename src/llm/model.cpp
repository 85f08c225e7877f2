/*
 * Holds the texts that stand for workloads and roles, and the record table of a candidate's
 * health. Each table is a function's static, built on the first call and shared from then on.
 * find_task turns a name from the configuration into the spelling of reports and looks it up in
 * the same table, so there is one list of workload names to maintain.
 */
#include "llm/model.h"

#include <algorithm>

namespace orvane::llm {

const record::Names& names_of(Workload) {
  using enum Workload;
  // A new workload needs a line here too: find_task knows no names but these.
  static const record::Names names("LlmWorkload", {
                                                      {unspecified, "unspecified"},
                                                      {consolidation, "consolidation"},
                                                      {rerank, "rerank"},
                                                      {auto_improve, "auto-improve"},
                                                      {bootstrap, "bootstrap"},
                                                      {query_answer, "query-answer"},
                                                      {lint, "lint"},
                                                      {profile, "profile"},
                                                      {dream, "dream"},
                                                      {experience, "experience"},
                                                  });
  return names;
}

std::optional<Workload> find_task(std::string_view configured_name) {
  // Refused so that each task has a single spelling in the configuration: "auto_improve" becomes
  // "auto-improve" below and is found, while "auto-improve" itself is not accepted.
  if (configured_name.find('-') != configured_name.npos) return std::nullopt;
  std::string name(configured_name);
  std::ranges::replace(name, '_', '-');
  const auto workload = record::find<Workload>(name);
  // "unspecified" is a name for reports, not a task that can be configured, so it counts as
  // unknown.
  return workload == Workload::unspecified ? std::nullopt : workload;
}

const record::Names& names_of(Role) {
  static const record::Names names("Role", {{Role::user, "user"}, {Role::assistant, "assistant"}});
  return names;
}

const record::Table& CandidateHealth::table() {
  using C = CandidateHealth;
  static const auto table = record::Table::of<C>(
      "CandidateHealth", {
                             record::required<&C::provider>("provider"),
                             record::required<&C::model>("model"),
                             record::required<&C::last_selected>("last_selected"),
                             record::optional<&C::last_success_at>("last_success_at"),
                             record::optional<&C::last_error_at>("last_error_at"),
                             record::optional<&C::last_error_status>("last_error_status"),
                             record::optional<&C::last_error_class>("last_error_class"),
                             record::optional<&C::circuit_open_until>("circuit_open_until"),
                             record::optional<&C::circuit_reason>("circuit_reason").left_out(),
                         });
  return table;
}

}  // namespace orvane::llm
