#include "admin/metrics.h"

#include <fmt/format.h>
#include <iterator>

#include "llm/chains.h"

namespace orvane::admin {
namespace {

class Metrics {
 public:
  void family(std::string_view name, std::string_view type, std::string_view help) {
    name_ = name;
    add("# HELP {} {}\n# TYPE {} {}\n", name, help, name, type);
  }
  void sample(std::uint64_t value) { add("{} {}\n", name_, value); }
  // Only for names of our own: they need no escapes.
  void sample(std::string_view label, std::string_view label_value, std::uint64_t value) {
    add("{}{{{}=\"{}\"}} {}\n", name_, label, label_value, value);
  }

  std::string text;

 private:
  template <class... Values>
  void add(fmt::format_string<Values...> format, Values&&... values) {
    fmt::format_to(std::back_inserter(text), format, std::forward<Values>(values)...);
  }

  std::string_view name_;
};

void add_ingest(Metrics& metrics, const IngestReport& ingest) {
  using I = IngestReport;
  static constexpr std::pair<std::string_view, std::uint64_t I::*> admissions[] = {
      {"accepted", &I::accepted},
      {"dropped_by_policy", &I::dropped_by_policy},
      {"dropped_unauthorized", &I::dropped_unauthorized},
      {"dropped_invalid", &I::dropped_invalid},
      {"shed_saturated", &I::shed_saturated},
      {"shed_rate_limited", &I::shed_rate_limited},
  };
  static constexpr std::pair<std::string_view, std::uint64_t I::*> deliveries[] = {
      {"stored", &I::stored},
      {"replayed", &I::replayed},
      {"resumed", &I::resumed},
      {"ignored_end", &I::ignored_end},
      {"dropped_collision", &I::dropped_collision},
      {"failed", &I::failed},
  };
  metrics.family("orvane_hook_admissions_total", "counter",
                 "Hook events by admission result since the server started.");
  for (const auto& [name, count] : admissions) metrics.sample("result", name, ingest.*count);
  metrics.family("orvane_hook_deliveries_total", "counter",
                 "Completed hook deliveries by outcome since the server started.");
  for (const auto& [name, count] : deliveries) metrics.sample("outcome", name, ingest.*count);
  if (!ingest.last_persisted_ms) return;
  metrics.family("orvane_hook_last_persisted_timestamp_seconds", "gauge",
                 "Unix time of the last newly persisted observation or effect.");
  metrics.sample(*ingest.last_persisted_ms / 1000);
}

void add_models(Metrics& metrics, const llm::HealthReport& models) {
  const auto add = [&](std::string_view name, std::string_view help,
                       std::uint64_t llm::WorkloadHealth::*count) {
    metrics.family(name, "counter", help);
    for (const llm::WorkloadHealth& workload : models.llm_workloads)
      metrics.sample("workload", record::name(workload.workload), workload.*count);
  };
  add("orvane_llm_calls_total", "Calls of language models since the server started.",
      &llm::WorkloadHealth::calls);
  add("orvane_llm_errors_total", "Those of them that failed.", &llm::WorkloadHealth::errors);
}

}  // namespace

http::Response metrics(const Services& services) {
  Metrics metrics;
  if (services.ingest) add_ingest(metrics, services.ingest->report());
  if (services.models) add_models(metrics, services.models->health());
  metrics.family("orvane_write_queue_length", "gauge", "Writes that wait for the database.");
  metrics.sample(services.store.write_queue());
  http::Response response = http::Response::text(metrics.text);
  response.headers.set("content-type", "text/plain; version=0.0.4; charset=utf-8");
  return response;
}

}  // namespace orvane::admin
