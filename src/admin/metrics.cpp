/*
 * Builds one page of Prometheus text from the counters of ingest, tools, models and the store.
 * Metrics collects the text and remembers the current family, so family() has to be called before
 * the samples that belong to it. The constant tables pair a label value with the member that holds
 * its count, and add_ingest walks through them. Without ingest or models their counters are left
 * out, whereas the tool counters and both histograms are then written from empty reports.
 */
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
  // Prometheus buckets are cumulative, while counts holds a separate number for each bucket and a
  // last one for what exceeds every bound. Bounds of 1000 and 5000 microseconds with counts 2, 3
  // and 1 come out as 2 at 0.001, 5 at 0.005 and 6 at +Inf. Bounds and sum are turned into
  // seconds.
  void histogram(std::string_view name, std::string_view help, const LatencyHistogram& times) {
    constexpr double micros_per_second = 1e6;
    family(name, "histogram", help);
    std::uint64_t count = 0;
    for (std::size_t i = 0; i < times.bounds.size(); ++i)
      add("{}_bucket{{le=\"{}\"}} {}\n", name,
          static_cast<double>(times.bounds[i]) / micros_per_second, count += times.counts[i]);
    count += times.counts.back();
    add("{}_bucket{{le=\"+Inf\"}} {}\n", name, count);
    // _count has to equal the +Inf bucket, so both are written from the same running total.
    add("{}_sum {}\n{}_count {}\n", name, static_cast<double>(times.sum) / micros_per_second, name,
        count);
  }
  // Only for names of our own: they need no escapes.
  void sample(std::string_view label, std::string_view label_value, std::uint64_t value) {
    // Doubled braces in the format give single ones: name x, label kind, label value read and
    // value 5 become x{kind="read"} 5.
    add("{}{{{}=\"{}\"}} {}\n", name_, label, label_value, value);
  }

  std::string text;

 private:
  template <class... Values>
  void add(fmt::format_string<Values...> format, Values&&... values) {
    fmt::format_to(std::back_inserter(text), format, std::forward<Values>(values)...);
  }

  // This is a view and not a copy, so the name given to family() must outlive the samples that
  // follow; string literals do.
  std::string_view name_;
};

using Count = std::uint64_t IngestReport::*;

// The texts are label values that dashboards and alerts may refer to, and renaming one starts a
// new time series.
constexpr std::pair<std::string_view, Count> admissions[] = {
    {"accepted", &IngestReport::accepted},
    {"dropped_by_policy", &IngestReport::dropped_by_policy},
    {"dropped_unauthorized", &IngestReport::dropped_unauthorized},
    {"dropped_invalid", &IngestReport::dropped_invalid},
    {"shed_saturated", &IngestReport::shed_saturated},
    {"shed_rate_limited", &IngestReport::shed_rate_limited},
};
constexpr std::pair<std::string_view, Count> deliveries[] = {
    {"stored", &IngestReport::stored},
    {"replayed", &IngestReport::replayed},
    {"resumed", &IngestReport::resumed},
    {"ignored_end", &IngestReport::ignored_end},
    {"dropped_collision", &IngestReport::dropped_collision},
    {"failed", &IngestReport::failed},
};
constexpr std::pair<std::string_view, Count> file_paths[] = {
    {"invalid_claim", &IngestReport::file_path_invalid_claim},
    {"metadata_only", &IngestReport::file_path_metadata_only},
    {"no_file", &IngestReport::file_path_no_file},
    {"multi_file", &IngestReport::file_path_multi_file},
    {"field_absent", &IngestReport::file_path_field_absent},
    {"unknown_version", &IngestReport::file_path_unknown_version},
    {"skipped_outside_checkout", &IngestReport::file_path_skipped_outside_checkout},
    {"skipped_no_checkout", &IngestReport::file_path_skipped_no_checkout},
    {"skipped_refused", &IngestReport::file_path_skipped_refused},
    {"skipped_other", &IngestReport::file_path_skipped_other},
    {"server_rejected", &IngestReport::file_path_server_rejected},
    {"indexed", &IngestReport::file_path_indexed},
};

void add_ingest(Metrics& metrics, const IngestReport& ingest) {
  // counts is generic because the tables differ in length and therefore in type. ingest.*count
  // reads the member that the row points to.
  const auto add = [&](std::string_view name, std::string_view help, std::string_view label,
                       const auto& counts) {
    metrics.family(name, "counter", help);
    for (const auto& [value, count] : counts) metrics.sample(label, value, ingest.*count);
  };
  add("orvane_hook_admissions_total", "Hook events by admission result since the server started.",
      "result", admissions);
  add("orvane_hook_deliveries_total",
      "Completed hook deliveries by outcome since the server started.", "outcome", deliveries);
  add("orvane_hook_file_paths_total",
      "Stored file-tool deliveries by file path outcome since the server started.", "outcome",
      file_paths);
  // Before anything has been stored there is no time to show, and a 0 would read as 1970, so the
  // gauge is left out. Whatever is added after this return is skipped along with it.
  if (!ingest.last_persisted_ms) return;
  metrics.family("orvane_hook_last_persisted_timestamp_seconds", "gauge",
                 "Unix time of the last newly persisted observation or effect.");
  // Milliseconds are cut to whole seconds: 1700000000999 becomes 1700000000.
  metrics.sample(*ingest.last_persisted_ms / 1000);
}

void add_models(Metrics& metrics, const llm::HealthReport& models) {
  // Each call writes one complete family, since the format wants the samples of a family together
  // under its header. That is why the workloads are walked once for calls and once more for
  // errors.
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
  // An empty report stands in for missing tools, so these families are on the page of every
  // server.
  const ToolReport tools = services.tools ? services.tools->report() : ToolReport{};
  metrics.family("orvane_mcp_tool_calls_total", "counter",
                 "MCP tool calls by kind since the server started.");
  metrics.sample("kind", "read", tools.reads);
  metrics.sample("kind", "write", tools.writes);
  metrics.histogram("orvane_hook_request_duration_seconds", "Time POST /hook took to answer.",
                    services.ingest ? services.ingest->answers() : LatencyHistogram{});
  metrics.histogram("orvane_query_duration_seconds", "Wall time of memory_query calls.",
                    tools.queries);
  if (services.models) add_models(metrics, services.models->health());
  metrics.family("orvane_write_queue_length", "gauge", "Writes that wait for the database.");
  // This is the queue at this moment, so unlike the counters it can fall between two readings.
  metrics.sample(services.store.write_queue());
  http::Response response = http::Response::text(metrics.text);
  // The version in this content type tells the scraper which text format to parse.
  response.headers.set("content-type", "text/plain; version=0.0.4; charset=utf-8");
  return response;
}

}  // namespace orvane::admin
