/*
 * Turns what waits on this machine and what a server reports of itself into findings for the
 * doctor. `check_spool` needs only the data directory and leaves its summary in the diagnosis;
 * `check_memory` fetches the server's report and hands it to `check_report`, which can as well be
 * given a report directly. That one judges version, settings, disk, events and database itself,
 * then passes the same report and findings on to the checks of models, their work, the history and
 * the wiki's files. `server_answers` must be settled in the diagnosis before the first two run,
 * for both go by it.
 */
#include "cli/doctor/memory.h"

#include <algorithm>
#include <chrono>

#include "base/byte_size.h"
#include "base/terminal.h"
#include "base/text.h"
#include "cli/doctor/servers.h"
#include "cli/server/client.h"
#include "cli/settings/config.h"
#include "cli/workstreams/journal.h"
#include "wiki/reconciliation.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;

constexpr std::uint64_t usual_wait_ms = 10 * 60 * 1000;  // for the next turn of an agent
// Git and SQLite need room for copies of what they change.
constexpr std::uint64_t least_free_bytes = 256 << 20;

// A part that the report lacks shows as "?", so a role with a provider but no model reads
// "local/?".
std::string name_of(const llm::RoleHealth& role) {
  return role.provider.value_or("?") + "/" + role.model.value_or("?");
}

// The provider's own message tells most, so it comes first; then the bare status, such as "HTTP
// status 429"; with neither, "?".
std::string reason_of(const llm::RoleHealth& role) {
  if (role.last_error_message) return *role.last_error_message;
  return role.last_error_status ? fmt::format("HTTP status {}", *role.last_error_status) : "?";
}

// What starts the server anew that tells all this. Another machine's has no command here: a second server would begin an
// empty memory, and cure nothing.
struct Restart {
  // Goes by the configured address, not by anything in the report.
  explicit Restart(const Invocation& invocation)
      : command(is_this_machine(invocation.config.server_url) ? start_command(invocation) : "") {}
  // Empty for a server on another machine; the two methods below and the version check in
  // `check_report` go by that.
  std::string command;

  std::string_view place() const { return command.empty() ? "elsewhere" : "here"; }
  // Under systemd the variables come from a file, otherwise from the terminal in which the command
  // is run; the finding words its advice by this.
  std::string_view reads_variables_of() const {
    if (command.empty()) return "elsewhere";
    return command.starts_with("systemctl") ? "file" : "terminal";
  }
};

// A server sees the variables of whatever has started it, which is seldom the terminal of its user.
void tell_of_missing_key(const llm::RoleHealth& model, Findings& findings, const Restart& restart) {
  // Dereferences `missing_key`, so the caller must have seen that there is one, as `check_models`
  // does.
  findings.problem("model-without-key", {{"model", name_of(model)},
                                         {"variable", *model.missing_key},
                                         {"reads", restart.reads_variables_of()},
                                         {"command", restart.command}});
}

// Takes the chat model, the embedding, the reranker and the failed sessions in turn. The first two
// are chains of `else if`, so each yields one finding at most, and the order of the branches
// decides which.
void check_models(const admin::StatusAnswer& report, Findings& findings, const Restart& restart) {
  const llm::RoleHealth& model = report.providers.llm;
  const llm::RoleHealth& embedding = report.providers.embedding;
  const consolidation_queue::Report& queue = report.consolidation;
  // A paused queue hides an error of the model: its reason is told instead, and the same trouble
  // isn't reported twice. A missing key must be tested before the general error, which would
  // otherwise swallow it.
  if (queue.paused_until)
    findings.problem("sessions-paused",
                     {{"time", *queue.paused_until}, {"reason", queue.pause_reason.value_or("?")}});
  else if (model.status == llm::HealthStatus::error && model.missing_key)
    tell_of_missing_key(model, findings, restart);
  else if (model.status == llm::HealthStatus::error)
    findings.problem("model-failing", {{"model", name_of(model)}, {"reason", reason_of(model)}});
  // A local model that has never succeeded is only a hint. Once `last_success_at` is set, the same
  // error falls through to the next branch and counts as a problem. Missing vectors are mentioned
  // only when the embedding has no error at all.
  if (embedding.status == llm::HealthStatus::error && embedding.provider == "local" &&
      !embedding.last_success_at)
    findings.hint("meaning-waits",
                  {{"model", embedding.model.value_or("?")},
                   {"reason", reason_of(embedding)},
                   {"place", restart.place()},
                   {"command", restart.command}});
  else if (embedding.status == llm::HealthStatus::error)
    findings.problem("embedding-failing",
                     {{"model", name_of(embedding)}, {"reason", reason_of(embedding)}});
  else if (const auto missing = report.derived.latest_pages_missing_embeddings;
           missing > 0 && embedding.provider && embedding.provider != "local")  // the local one catches up by itself
    findings.hint("vectors-missing", {{"model", name_of(embedding)}, {"count", missing}});
  // The report may have no row for reranking, hence the test against `end()` before the row is
  // read.
  const auto& workloads = report.providers.llm_workloads;
  const auto reranker =
      std::ranges::find(workloads, llm::Workload::rerank, &llm::WorkloadHealth::workload);
  if (reranker != workloads.end() && reranker->status == llm::HealthStatus::error)
    findings.hint("reranker-failing", {{"reason", reranker->last_error_class.value_or("?")}});
  // One finding stands for all failed sessions: the number is the queue's own, while session and
  // reason are those of the first in the list. The test for an empty list is what makes `front()`
  // valid.
  if (!queue.failed_sessions.empty())
    findings.hint("sessions-failed", {{"count", queue.failed},
                                      {"session", queue.failed_sessions.front().session_id},
                                      {"reason", queue.failed_sessions.front().last_error}});
}

// Each with its reason: a piece that fails keeps none of the others waiting, so nothing else shows it.
void check_model_work(const admin::StatusAnswer& report, Findings& findings) {
  // Bounds the findings, not the count: pieces beyond the third are still counted for the line
  // that closes the list.
  constexpr std::size_t most_shown = 3;
  std::size_t count = 0;
  for (const model_work::Waiting& work : report.model_work) {
    // The order of the two tests matters: a piece without attempts ends the condition before
    // `++count`, so it isn't counted either. With five tried pieces and two untried ones, three
    // are shown and `count` ends at 5.
    if (work.attempts == 0 || ++count > most_shown) continue;  // the model was away
    const std::string project = fmt::format("{}/{}", work.workspace, work.project);
    // Whoever reads this may be anywhere.
    const std::string place =
        fmt::format("--workspace {} --project {}", text::shell_quoted(work.workspace),
                    text::shell_quoted(work.project));
    // One set of facts serves all the messages; what a piece lacks becomes an empty text, so that
    // every message finds each of its variables.
    const fluent::Arguments facts = {{"session", work.session_id.value_or("")},
                                     {"project", project},
                                     {"place", place},
                                     {"count", work.attempts},
                                     {"time", work.next_attempt_at.value_or("")},
                                     {"reason", work.last_error}};
    // The session is asked first: work without one is a comparison whatever its pass says.
    const std::string_view what = !work.session_id            ? "comparison"
                                  : work.pass == "review" ? "review"
                                                              : "page";
    // Puts the name together from kind and state, as in "review-waits" or "page-given-up". Without
    // a next attempt the piece counts as given up, so each of the three kinds needs a message for
    // both endings.
    findings.hint(fmt::format("{}-{}", what, work.next_attempt_at ? "waits" : "given-up"), facts);
  }
  // For the five tried pieces above this says 2.
  if (count > most_shown) findings.hint("more-work-waits", {{"count", count - most_shown}});
}

void check_history(const admin::StatusAnswer& report, Findings& findings) {
  constexpr std::size_t most_shown = 3;
  // Built from the data directory that the server names, so on another machine it is a path over
  // there.
  const fs::path wiki = fs::path(report.data_dir) / "wiki";
  if (report.wiki_history.problem)
    findings.problem("history-failing",
                     {{"path", display_path(wiki)}, {"reason", *report.wiki_history.problem}});
  const auto& files = report.wiki_history.left_out;
  for (std::size_t i = 0; i < std::min(files.size(), most_shown); ++i)
    findings.hint("file-left-out",
                  {{"path", display_path(wiki / files[i].path)}, {"reason", files[i].reason}});
  // Only beyond the limit, so the unsigned subtraction can't wrap: seven files give three findings
  // and a remainder of 4.
  if (files.size() > most_shown)
    findings.hint("more-left-out", {{"count", files.size() - most_shown}});
}

void check_wiki_files(const admin::StatusAnswer& report, Findings& findings) {
  constexpr std::size_t most_shown = 5;
  // Told apart from the faults below, and as a problem, since here only a number is known and no
  // path.
  if (report.unread_wiki_files > 0)
    findings.problem("files-unread", {{"count", report.unread_wiki_files}});
  const auto& faults = report.wiki_faults;
  const fs::path wiki = fs::path(report.data_dir) / "wiki";
  for (std::size_t i = 0; i < std::min(faults.size(), most_shown); ++i) {
    // A file that is gone needs no reason beside its path; any other fault brings its own.
    const std::string path = display_path(wiki / faults[i].path);
    if (faults[i].reason == wiki::file_is_gone)
      findings.hint("file-gone", {{"path", path}});
    else
      findings.hint("file-fault", {{"path", path}, {"reason", faults[i].reason}});
  }
  if (faults.size() > most_shown)
    findings.hint("more-file-faults", {{"count", faults.size() - most_shown}});
}

}  // namespace

void check_spool(Diagnosis& diagnosis, Findings& findings, const fs::path& data_dir) {
  // The reference is to the summary as stored in the diagnosis, which the JSON report prints later
  // under "spool".
  const SpoolSummary& spool = diagnosis.spool = summarize_hook_spool(data_dir);
  if (spool.is_full) findings.problem("spool-full", {{"count", spool.capacity}});
  // Old events are a fault only while the server answers; without it they have to wait. The oldest
  // must be past 600,000 ms, so at exactly ten minutes nothing is said yet.
  if (diagnosis.server_answers && spool.oldest_age_ms > usual_wait_ms)
    findings.problem("events-waiting", {{"count", spool.pending}});
  if (const std::size_t runs = RunFolder::left_behind(data_dir).size(); runs > 0)
    findings.hint("runs-waiting", {{"count", runs}});
}

void check_memory(const Diagnosis& diagnosis, Findings& findings, const Invocation& invocation) {
  constexpr std::chrono::seconds patience{2};  // it has just answered
  if (!diagnosis.server_answers) return;
  admin::StatusAnswer report;
  try {
    ServerClient server(configured_server(invocation, patience), invocation.localizer, patience);
    report = server.get_json<admin::StatusAnswer>("/admin/status");
  } catch (const std::exception&) {
    return;  // `check_server` tells what is wrong, and on a shared server not everybody may look
  }
  // Stands outside the `try`, so that an exception from a check isn't mistaken for a request that
  // failed.
  check_report(report, findings, invocation);
}

void check_report(const admin::StatusAnswer& report, Findings& findings,
                  const Invocation& invocation) {
  const Restart restart(invocation);
  // Any difference counts, whichever side is newer. Only the wording depends on where the server
  // runs, as there is no command to offer for one elsewhere.
  if (report.version != ORVANE_VERSION) {
    findings.hint(restart.command.empty() ? "remote-other-version" : "other-version",
                  {{"server", report.version}, {"own", ORVANE_VERSION}, {"command", restart.command}});
  }
  if (report.changed_settings)
    findings.hint("settings-changed", {{"path", display_path(*report.changed_settings)},
                                       {"place", restart.place()},
                                       {"command", restart.command}});
  // The limit of 256 << 20 is 268,435,456 bytes. A server that doesn't report its free space gets
  // no finding, rather than being taken for full.
  const auto& free = report.storage.data_dir_free_bytes;
  if (free && *free < least_free_bytes)
    findings.problem("disk-full",
                     {{"path", report.data_dir}, {"free", short_byte_size_text(*free)}});
  if (report.ingest && report.ingest->is_failing())
    findings.problem("events-failed", {{"count", report.ingest->failed}});
  if (report.ingest && report.ingest->dropped_unauthorized > 0)
    findings.problem("events-refused", {{"count", report.ingest->dropped_unauthorized}});
  // Row counts are compared only in a database without reported damage. With 120 latest pages and
  // 117 rows in the index, the finding says 3; an index with more rows than pages passes.
  if (report.database_damage)
    tell_damage(*report.database_damage, fs::path(report.db_path).parent_path(), findings, invocation);
  else if (report.derived.pages_fts_rows < report.derived.pages_latest_rows)
    findings.problem("index-incomplete", {{"count", report.derived.pages_latest_rows -
                                                        report.derived.pages_fts_rows}});
  if (report.storage.is_worth_compacting())
    findings.hint("much-reclaimable", {{"size", short_byte_size_text(report.storage.reclaimable_bytes)}});
  // Speaks up from three quarters of the second number on: with 1000 there, from 750 waiting
  // writes. A list of any other length than two is passed over, which also keeps both indexes in
  // range.
  if (const auto& queue = report.write_queue; queue.size() == 2 && queue[0] >= queue[1] / 4 * 3)
    findings.problem("writes-waiting", {{"count", queue[0]}});
  check_models(report, findings, restart);
  check_model_work(report, findings);
  check_history(report, findings);
  check_wiki_files(report, findings);
}

}  // namespace orvane::cli
