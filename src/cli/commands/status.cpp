#include "cli/commands/status.h"

#include <algorithm>
#include <chrono>
#include <fmt/format.h>
#include <fmt/ranges.h>

#include "base/error.h"
#include "base/time.h"
#include "cli/capture_mode.h"
#include "cli/doctor/memory.h"
#include "cli/doctor/servers.h"
#include "cli/own_command.h"

namespace orvane::cli {
namespace {

// A server that takes longer is of no use to agents either.
constexpr std::chrono::seconds patience{5};

struct StatusArgs {
  bool json = false;
};

struct Status {
  std::optional<admin::StatusAnswer> report;  // of the server, if it gave one
  Diagnosis diagnosis;
  std::uint64_t database_bytes = 0;
  CaptureMode capture_mode = CaptureMode::denylist;
};

std::uint64_t size_of_database(const std::filesystem::path& data_dir) {
  std::error_code missing;
  const std::uintmax_t bytes =
      std::filesystem::file_size(data_dir / "db" / "memory.sqlite", missing);
  return missing ? 0 : bytes;
}

Status look(const Invocation& invocation) {
  const std::filesystem::path& data_dir = invocation.config.data_dir;
  Status status{.database_bytes = size_of_database(data_dir),
                .capture_mode = stored_capture_mode(data_dir)};
  Diagnosis& diagnosis = status.diagnosis;
  Findings findings(invocation.localizer, own_command(invocation.globals, invocation.env));
  ServerClient server(configured_server(invocation, patience), invocation.localizer, patience);
  diagnosis.server = display_server_url(server.target());
  try {
    status.report = server.get_json<admin::StatusAnswer>("/admin/status");
    diagnosis.server_answers = true;
    check_report(*status.report, findings, invocation);
  } catch (const std::exception& error) {
    Servers servers(invocation.localizer);
    check_server(servers, diagnosis, findings, invocation);
    if (findings.all.empty()) findings.problem("no-report", {{"reason", describe(error)}});
  }
  check_spool(diagnosis, findings, data_dir);
  diagnosis.findings = std::move(findings.all);
  std::ranges::stable_sort(diagnosis.findings, {}, &Finding::weight);
  return status;
}

// --- For programs --------------------------------------------------------------------------------

// The server's own answer comes first, as it is. Without one its members are missing.
json::Value to_json(const Status& status) {
  const Diagnosis& diagnosis = status.diagnosis;
  json::Value all = status.report ? record::to_json(*status.report) : json::Value(json::Object());
  json::Object& members = all.as_object();
  const auto& oldest = diagnosis.oldest_event_ms;
  members["server_unreachable"] = !diagnosis.server_answers;
  members["spool"] = {{"pending", diagnosis.waiting_events},
                      {"oldest_ms", oldest ? json::Value(*oldest) : json::Value()}};
  members["capture_mode"] = record::name(status.capture_mode);
  members["client"] = {{"version", ORVANE_VERSION}, {"server_url", diagnosis.server}};
  members["findings"] = to_json(diagnosis.findings);
  return all;
}

// --- For people ----------------------------------------------------------------------------------

class Screen {
 public:
  Screen(const Status& status, const Invocation& invocation)
      : status_(status), invocation_(invocation), localizer_(invocation.localizer) {}

  void print() const {
    const Diagnosis& diagnosis = status_.diagnosis;
    if (status_.report) {
      const bool is_well = std::ranges::none_of(diagnosis.findings, [](const Finding& finding) {
        return finding.weight == Finding::Weight::problem;
      });
      invocation_.say(is_well ? "cli-status-works" : "cli-status-troubled",
                      {{"url", diagnosis.server}, {"version", status_.report->version}});
      print_report(*status_.report);
    } else {
      invocation_.say("cli-status-no-server");
      invocation_.say("cli-status-waiting", {{"what", waiting()}});
      const std::string path = display_path(invocation_.config.data_dir);
      invocation_.say(status_.database_bytes > 0 ? "cli-status-files" : "cli-status-no-files",
                      {{"path", path}, {"size", shown_size(status_.database_bytes)}});
    }
    if (status_.capture_mode == CaptureMode::allowlist) invocation_.say("cli-status-allowlist");
    for (const Finding& finding : diagnosis.findings) finding.print();
  }

 private:
  void print_report(const admin::StatusAnswer& report) const {
    invocation_.say("cli-status-stored", {{"pages", report.counts.pages_latest},
                                          {"sessions", report.counts.sessions},
                                          {"events", report.counts.observations}});
    if (report.ingest && report.ingest->last_persisted_ms)
      invocation_.say("cli-status-last-event", {{"time", age(*report.ingest->last_persisted_ms)}});
    invocation_.say("cli-status-waiting", {{"what", waiting()}});
    invocation_.say("cli-status-model", {{"model", model(report.providers)}});
    for (const llm::TaskHealth& task : report.providers.llm_task_chains)
      invocation_.say("cli-status-task-model",
                      {{"task", record::name(task.task)},
                       {"model", with_state(answering(task.candidates, task.provider, task.model),
                                            task.status, {})}});
    invocation_.say("cli-status-embedding", {{"model", embedding(report.providers.embedding)}});
    invocation_.say("cli-status-files", {{"path", report.data_dir},
                                         {"size", shown_size(report.storage.database_bytes)}});
  }

  std::string age(std::uint64_t since_ms) const {
    return localizer_.elapsed(now_micros() / micros_per_second -
                              static_cast<std::int64_t>(since_ms / 1000));
  }

  std::string waiting() const {
    std::vector<std::string> parts;
    const auto add = [&](std::string_view id, std::uint64_t count) {
      if (count > 0) parts.push_back(localizer_.text(id, {{"count", count}}));
    };
    if (const auto& oldest = status_.diagnosis.oldest_event_ms)
      parts.push_back(
          localizer_.text("cli-status-waiting-events",
                          {{"count", status_.diagnosis.waiting_events}, {"time", age(*oldest)}}));
    if (status_.report) {
      const consolidation_queue::Report& queue = status_.report->consolidation;
      add("cli-status-waiting-sessions", queue.pending + queue.running);
      if (!status_.report->write_queue.empty())
        add("cli-status-waiting-writes", status_.report->write_queue.front());
    }
    if (parts.empty()) return localizer_.text("cli-status-nothing");
    return fmt::to_string(fmt::join(parts, ", "));
  }

  // Where the first model fails, a fallback may have answered.
  static std::string answering(const std::vector<llm::CandidateHealth>& candidates,
                               std::string_view provider, std::string_view model) {
    const auto chosen = std::ranges::find(candidates, true, &llm::CandidateHealth::last_selected);
    if (chosen == candidates.end()) return fmt::format("{}/{}", provider, model);
    return fmt::format("{}/{}", chosen->provider, chosen->model);
  }

  std::string with_state(const std::string& name, llm::HealthStatus state,
                         const std::optional<std::string>& last_success) const {
    const std::string word = localizer_.status(record::name(state));
    if (state == llm::HealthStatus::unknown)
      return localizer_.text("cli-status-unused", {{"model", name}});
    if (!last_success) return fmt::format("{}: {}", name, word);
    return fmt::format("{}: {} ({})", name, word, localizer_.relative_time(*last_success));
  }

  std::string model(const llm::HealthReport& providers) const {
    const llm::RoleHealth& role = providers.llm;
    if (role.status == llm::HealthStatus::disabled) return localizer_.text("cli-status-no-model");
    return with_state(
        answering(providers.llm_candidates, role.provider.value_or("?"), role.model.value_or("?")),
        role.status, role.last_success_at);
  }

  std::string embedding(const llm::RoleHealth& role) const {
    if (role.status == llm::HealthStatus::disabled)
      return localizer_.text("cli-status-no-embedding");
    return with_state(answering({}, role.provider.value_or("?"), role.model.value_or("?")),
                      role.status, role.last_success_at);
  }

  const Status& status_;
  const Invocation& invocation_;
  const Localizer localizer_;
};

int run(const StatusArgs& args, Invocation& invocation) {
  const Status status = look(invocation);
  if (args.json)
    invocation.print_json(to_json(status));
  else
    Screen(status, invocation).print();
  return status.report ? 0 : 1;
}

}  // namespace

Command status_command() {
  return Command::of<StatusArgs>("status", run, {flag<&StatusArgs::json>("json")});
}

}  // namespace orvane::cli
