#include "cli/commands/recover.h"

#include <algorithm>

#include "cli/hook/drain.h"
#include "cli/run/workstream.h"
#include "cli/server/client.h"

namespace orvane::cli {
namespace {

using namespace std::chrono_literals;

struct RecoverArgs {
  bool json = false;
};

struct SpoolReport {
  std::size_t sent = 0;
  std::size_t remaining = 0;
  std::size_t dropped = 0;

  static const record::Table& table() {
    static const auto table = record::Table::of<SpoolReport>("SpoolReport", {
        record::required<&SpoolReport::sent>("sent"),
        record::required<&SpoolReport::remaining>("remaining"),
        record::required<&SpoolReport::dropped>("dropped"),
    });
    return table;
  }
};

struct RunsReport {
  std::size_t saved = 0;
  std::size_t waiting = 0;

  static const record::Table& table() {
    static const auto table = record::Table::of<RunsReport>("RunsReport", {
        record::required<&RunsReport::saved>("saved"),
        record::required<&RunsReport::waiting>("waiting"),
    });
    return table;
  }
};

struct RecoveryReport {
  std::string server;
  bool reachable = false;
  SpoolReport spool;
  std::optional<RunsReport> runs;  // of `orvane run`, where some had to be saved
  bool spool_lock_busy = false;
  bool spool_incomplete = false;

  static const record::Table& table() {
    using R = RecoveryReport;
    static const auto table = record::Table::of<R>("RecoveryReport", {
        record::required<&R::server>("server"),
        record::required<&R::reachable>("reachable"),
        record::required<&R::spool>("spool"),
        record::optional<&R::runs>("runs").left_out(),
        record::required<&R::spool_lock_busy>("spool_lock_busy"),
        record::required<&R::spool_incomplete>("spool_incomplete"),
    });
    return table;
  }
};

bool is_healthy(const ServerTarget& target, const Localizer& localizer) {
  try {
    ServerClient(target, localizer, 10s).check_health();
    return true;
  } catch (const std::exception&) {
    return false;
  }
}

// Each server gets its events, whether the usual one of this machine runs or not.
DrainReport recover(const Invocation& invocation, RecoveryReport& report) {
  const ServerTarget server = configured_server(invocation);
  report.server = display_server_url(server);
  report.reachable = is_healthy(server, invocation.localizer);
  DrainReport drained = drain(invocation, {.all = 300s, .one_event = 30s, .turn = 30s});
  report.spool = {drained.delivered, drained.waiting, drained.dropped};
  const SavedRuns runs = save_earlier_runs(invocation);
  if (runs.saved + runs.waiting > 0) report.runs = {runs.saved, runs.waiting};
  report.spool_lock_busy = drained.busy > 0;
  const bool is_refused = std::ranges::any_of(drained.troubles, [](const DeliveryTrouble& trouble) {
    return trouble.kind != DeliveryTrouble::Kind::away;
  });
  report.spool_incomplete =
      is_refused || report.spool_lock_busy || drained.dropped > 0 || (report.reachable && drained.waiting > 0);
  return drained;
}

void print(const RecoveryReport& report, const Invocation& invocation) {
  const fluent::Arguments values = {{"server", report.server},
                                    {"sent", report.spool.sent},
                                    {"remaining", report.spool.remaining},
                                    {"dropped", report.spool.dropped}};
  if (!report.reachable && report.spool.sent == 0) {
    invocation.say("cli-recover-unreachable", values);
    invocation.say("cli-recover-queued", values);
    invocation.say("cli-recover-start-server");
    return;
  }
  if (report.reachable) invocation.say("cli-recover-server", values);
  invocation.say("cli-recover-drained", values);
  if (report.runs)
    invocation.say("cli-recover-runs", {{"saved", report.runs->saved}, {"waiting", report.runs->waiting}});
  if (report.spool_lock_busy) invocation.say("cli-recover-busy");
  if (report.spool_incomplete) invocation.say("cli-recover-incomplete");
}

int run(const RecoverArgs& args, Invocation& invocation) {
  RecoveryReport report;
  const DrainReport drained = recover(invocation, report);
  if (args.json)
    invocation.print_json(record::to_json(report));
  else
    print(report, invocation);
  for (const DeliveryTrouble& trouble : drained.troubles) tell_of(trouble, invocation);
  return report.spool_incomplete || (report.reachable && report.runs && report.runs->waiting > 0) ? 1 : 0;
}

}  // namespace

Command recover_command() {
  return Command::of<RecoverArgs>("recover", run, {flag<&RecoverArgs::json>("json")});
}

}  // namespace orvane::cli
