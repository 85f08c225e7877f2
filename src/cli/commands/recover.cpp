/*
 * Delivers what earlier work left behind and reports the outcome. `run` calls `recover`, which
 * first drains the waiting events, then goes through the results of `save_earlier_runs` and turns
 * each into a `RecoveredRun` row of the `RecoveryReport`. That report feeds both the JSON and the
 * text output; delivery troubles are told after it in either case. The exit code comes from the
 * report too, and is more lenient while the server is away than when work is left although the
 * server answers.
 */
#include "cli/commands/recover.h"

#include <algorithm>

#include "cli/harness/harnesses.h"
#include "cli/hook/drain.h"
#include "cli/server/client.h"
#include "cli/workstreams/saving.h"
#include "cli/workstreams/workstream.h"
#include "core/project_names.h"
#include "hooks/project_route.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

struct RecoverArgs {
  bool json = false;
};

// Field order matters: `recover` fills this by position from the drain's delivered, waiting and
// dropped counts.
struct SpoolReport {
  std::size_t sent = 0;
  std::size_t remaining = 0;
  std::size_t dropped = 0;

  static const record::Table& table() {
    // Built on the first call and shared by later ones; the same holds for the other tables here.
    static const auto table = record::Table::of<SpoolReport>("SpoolReport", {
        record::required<&SpoolReport::sent>("sent"),
        record::required<&SpoolReport::remaining>("remaining"),
        record::required<&SpoolReport::dropped>("dropped"),
    });
    return table;
  }
};

// A run of `orvane run` that was left behind, and what came of it.
struct RecoveredRun {
  // `finish-failed` for an entry that has a run id, `degraded-run` for one without.
  std::string kind;
  std::string harness;
  std::optional<std::string> native_session_id{};
  std::string workspace{};
  std::string project{};
  std::string recorded_at{};
  // Set by `recovered` to `failed`, `imported` or `recovered-via-spool`. `has_failed` compares
  // with the first of these, so the two places must change together.
  std::string outcome{};
  std::uint64_t imported_events = 0;
  std::optional<std::string> detail{};

  bool has_failed() const { return outcome == "failed"; }

  static const record::Table& table() {
    using R = RecoveredRun;
    static const auto table = record::Table::of<R>("RecoveredRun", {
        record::required<&R::kind>("kind"),
        record::required<&R::harness>("harness"),
        record::optional<&R::native_session_id>("native_session_id"),
        record::required<&R::workspace>("workspace"),
        record::required<&R::project>("project"),
        record::required<&R::recorded_at>("recorded_at"),
        record::required<&R::outcome>("outcome"),
        record::required<&R::imported_events>("imported_events"),
        record::optional<&R::detail>("detail").left_out(),
    });
    return table;
  }
};

struct RecoveryReport {
  std::string server;
  bool reachable = false;
  SpoolReport spool;
  bool spool_lock_busy = false;
  bool spool_incomplete = false;
  // Equals the sum of the next two counters, since each run raises exactly one of them.
  std::size_t journal_pending = 0;
  std::size_t journal_degraded = 0;
  std::size_t journal_finish_failed = 0;
  // Runs of either kind that still could not be saved.
  std::size_t journal_remaining = 0;
  std::vector<RecoveredRun> sessions{};

  static const record::Table& table() {
    using R = RecoveryReport;
    static const auto table = record::Table::of<R>("RecoveryReport", {
        record::required<&R::server>("server"),
        record::required<&R::reachable>("reachable"),
        record::required<&R::spool>("spool"),
        record::required<&R::spool_lock_busy>("spool_lock_busy"),
        record::required<&R::spool_incomplete>("spool_incomplete"),
        record::required<&R::journal_pending>("journal_pending"),
        record::required<&R::journal_degraded>("journal_degraded"),
        record::required<&R::journal_finish_failed>("journal_finish_failed"),
        record::required<&R::journal_remaining>("journal_remaining"),
        record::required<&R::sessions>("sessions"),
    });
    return table;
  }
};

// Turns a standard exception from the client or its health check into false, so a server that is
// away does not end the command.
bool is_healthy(const ServerTarget& target, const Localizer& localizer) {
  try {
    ServerClient(target, localizer, 10s).check_health();
    return true;
  } catch (const std::exception&) {
    return false;
  }
}

// Where its server is away, as far as the directory tells.
void name_project(RecoveredRun& recovered, const RunEntry& run, const Invocation& invocation) {
  const QueryPairs place = form_decode(run.place);
  // Takes the first pair with that name, or else the fallback. With no `project` pair, a run in
  // `/home/me/app` is named `app`.
  const auto named = [&](std::string_view name, std::string otherwise) {
    const auto pair = std::ranges::find(place, name, &QueryPairs::value_type::first);
    return pair == place.end() ? otherwise : pair->second;
  };
  recovered.workspace = named("workspace", std::string(project_names::default_workspace));
  recovered.project = named("project", fs::path(run.directory).filename());
  // The fallback names are already in place, so a failed lookup still leaves a complete row. Both
  // names are overwritten only once the answer has arrived, and the short limits of two seconds
  // keep an absent server from holding up the list for long.
  try {
    ServerClient server(agents_server(invocation, run.directory, 2s), invocation.localizer, 2s);
    const auto known = server.get_json<hooks::ProjectAnswer>("/hook/project", place);
    recovered.workspace = known.workspace;
    recovered.project = known.project;
  } catch (const std::exception&) {  // its own failure says why
  }
}

RecoveredRun recovered(const EarlierRun& run, const Invocation& invocation) {
  RecoveredRun row{.kind = run.entry.run_id ? "finish-failed" : "degraded-run",
                   .harness = std::string(harness_of(run.entry.agent).name),
                   .native_session_id = run.session,
                   .recorded_at = rfc3339(run.entry.started_at)};
  name_project(row, run.entry, invocation);
  // An unsaved run returns here with `imported_events` still 0. An empty `failure` is reported as
  // the server being away, with its address passed through `redact_url`.
  if (!run.saved) {
    row.outcome = "failed";
    row.detail = run.failure.empty()
                     ? invocation.localizer.text("cli-recover-server-away", {{"server", redact_url(run.entry.server)}})
                     : run.failure;
    return row;
  }
  // The event count is taken over for both kinds of success.
  row.outcome = run.saved->is_read ? "imported" : "recovered-via-spool";
  row.imported_events = run.saved->events;
  return row;
}

// Each server gets its events, whether the usual one of this machine runs or not.
DrainReport recover(const Invocation& invocation, RecoveryReport& report) {
  const ServerTarget server = configured_server(invocation);
  report.server = display_server_url(server);
  // Only recorded here; the result does not decide whether the deliveries below are tried.
  report.reachable = is_healthy(server, invocation.localizer);
  DrainReport drained = drain(invocation, {.all = 300s, .one_event = 30s, .turn = 30s});
  report.spool = {drained.delivered, drained.waiting, drained.dropped};
  for (const EarlierRun& run : save_earlier_runs(invocation)) {
    report.sessions.push_back(recovered(run, invocation));
    // Each run counts once by kind, and once more if unsaved. Three runs, two of them with a run
    // id and one of the three unsaved, give 2 finish-failed, 1 degraded, 1 remaining and 3
    // pending.
    ++(run.entry.run_id ? report.journal_finish_failed : report.journal_degraded);
    if (!run.saved) ++report.journal_remaining;
  }
  report.journal_pending = report.sessions.size();
  report.spool_lock_busy = drained.busy > 0;
  // Troubles of the kind `away` are left out, so an absent server alone is no refusal.
  const bool is_refused = std::ranges::any_of(drained.troubles, [](const DeliveryTrouble& trouble) {
    return trouble.kind != DeliveryTrouble::Kind::away;
  });
  // Waiting events count as incomplete only if the usual server answered. With it away, five
  // events waiting and no other trouble, this is false; a single dropped event makes it true
  // either way.
  report.spool_incomplete =
      is_refused || report.spool_lock_busy || drained.dropped > 0 || (report.reachable && drained.waiting > 0);
  return drained;
}

void print(const RecoveredRun& run, const Invocation& invocation) {
  const Localizer& localizer = invocation.localizer;
  const std::string session = run.native_session_id ? text::shortened_to_characters(*run.native_session_id, 64)
                                                    : localizer.text("cli-recover-no-session");
  std::string line = localizer.text("cli-recover-run", {{"kind", run.kind},
                                                        {"harness", run.harness},
                                                        {"session", session},
                                                        {"workspace", run.workspace},
                                                        {"project", run.project},
                                                        {"outcome", run.outcome}});
  if (run.imported_events > 0) line += localizer.text("cli-recover-run-events", {{"events", run.imported_events}});
  write_stdout(terminal_safe_line(line) + "\n");
  if (run.detail) write_stdout("      " + terminal_safe_line(*run.detail) + "\n");
}

void print(const RecoveryReport& report, const Invocation& invocation) {
  const fluent::Arguments values = {{"server", report.server},
                                    {"sent", report.spool.sent},
                                    {"remaining", report.spool.remaining},
                                    {"dropped", report.spool.dropped},
                                    {"pending", report.journal_pending},
                                    {"degraded", report.journal_degraded},
                                    {"unfinished", report.journal_finish_failed}};
  // The short form needs all three: the usual server away, nothing sent and no run saved. With no
  // runs at all the last test compares 0 with 0 and holds. If another server took something, the
  // full report below is printed instead, so that the success shows.
  if (!report.reachable && report.spool.sent == 0 && report.journal_remaining == report.journal_pending) {
    invocation.say("cli-recover-unreachable", values);
    invocation.say("cli-recover-journal", values);
    invocation.say("cli-recover-queued", values);
    invocation.say("cli-recover-start-server");
    return;
  }
  if (report.reachable) invocation.say("cli-recover-server", values);
  invocation.say(report.spool_lock_busy ? "cli-recover-busy" : "cli-recover-drained", values);
  if (report.spool_incomplete) invocation.say("cli-recover-incomplete");
  std::uint64_t events = 0;
  for (const RecoveredRun& run : report.sessions) {
    print(run, invocation);
    events += run.imported_events;
  }
  const auto failed = static_cast<std::size_t>(std::ranges::count_if(report.sessions, &RecoveredRun::has_failed));
  invocation.say("cli-recover-summary", {{"events", events},
                                         {"runs", report.sessions.size()},
                                         {"failed", failed},
                                         {"remaining", report.journal_remaining}});
  if (failed > 0) invocation.say("cli-recover-try-again");
}

int run(const RecoverArgs& args, Invocation& invocation) {
  RecoveryReport report;
  const DrainReport drained = recover(invocation, report);
  if (args.json)
    invocation.print_json(record::to_json(report));
  else
    print(report, invocation);
  // Told with `--json` as well, once the report is out.
  for (const DeliveryTrouble& trouble : drained.troubles) tell_of(trouble, invocation);
  // Unsaved runs give exit code 1 only when the usual server is reachable. With it away, and
  // nothing dropped, refused or locked, the command returns 0 even though events and runs are
  // still waiting.
  return report.spool_incomplete || (report.reachable && report.journal_remaining > 0) ? 1 : 0;
}

}  // namespace

Command recover_command() {
  return Command::of<RecoverArgs>("recover", run, {flag<&RecoverArgs::json>("json")});
}

}  // namespace orvane::cli
