/*
 * Reads the transcripts of this directory's local sessions, takes the earliest and latest event
 * time of each, and sends them to the server in batches. The server decides which sessions are
 * repaired or skipped and answers with one report per batch. Without confirmation the same
 * requests are sent as a dry run. The reports are then printed as JSON or added up into one
 * summary.
 */
#include "cli/commands/repair_backfill_timestamps.h"

#include "admin/repair_session_times.h"
#include "base/error.h"
#include "cli/server/client.h"
#include "cli/server/command_scope.h"
#include "cli/transcripts/reading.h"
#include "core/agent_kind.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using admin::RepairSessionTimesReport;
using admin::RepairSessionTimesRequest;

// Without confirm the server is only asked what it would change.
struct RepairArgs {
  std::optional<std::string> workspace;
  std::optional<std::string> project;
  bool confirm = false;
  bool json = false;
};

// Gives nothing for a session that cannot be read or has no event with a valid time; run counts
// both as unreadable.
std::optional<admin::SessionTimes> times_of(const transcripts::LocalSession& session) {
  if (!transcripts::is_readable(session)) return std::nullopt;
  std::optional<Micros> first, last;
  try {
    transcripts::read_session(session, [&](const transcripts::Event& event) {
      const auto time = parse_rfc3339(event.time);
      if (!time) return;
      // The first event found stands for both ends, and the order of events does not matter. Times
      // of 10:05, 10:01 and 10:09 give 10:01 as first and 10:09 as last.
      first = std::min(*time, first.value_or(*time));
      last = std::max(*time, last.value_or(*time));
    });
  } catch (const std::system_error&) {  // somebody has just removed it
  }
  // The two are always set together, so asking for one is enough. When the file vanished during
  // reading, the times seen until then still count.
  if (!first) return std::nullopt;
  // The server knows the session by a UUID derived from the agent's own id, not by that id itself.
  return admin::SessionTimes{session_uuid_from_native(session.id).text(), *first, last};
}

// The reports must not be empty, as the first one is looked at; run handles that case itself. The
// arguments are taken by value because two more are added.
void show(const std::vector<RepairSessionTimesReport>& reports, fluent::Arguments arguments,
          const Invocation& invocation) {
  std::size_t repaired = 0, skipped = 0;
  // Added up over all batches: if two of them skip 3 and 2 sessions for the same reason, one line
  // tells of 5.
  std::map<std::string, std::size_t> reasons;
  for (const RepairSessionTimesReport& report : reports) {
    repaired += report.repaired.size();
    skipped += report.skipped.size();
    for (const admin::SkippedSession& session : report.skipped) ++reasons[session.reason];
  }
  // Each batch was sent with the same confirm, so the first report speaks for all.
  const bool is_preview = reports.front().dry_run;
  arguments.emplace_back("repaired", repaired);
  arguments.emplace_back("skipped", skipped);
  invocation.say(is_preview ? "cli-repair-backfill-timestamps-would-repair"
                            : "cli-repair-backfill-timestamps-repaired",
                 arguments);
  for (const auto& [reason, count] : reasons)
    invocation.say("cli-repair-backfill-timestamps-skipped",
                   {{"reason", reason}, {"count", count}});
  const auto text = [](const std::optional<Micros>& time) {
    return time ? rfc3339(*time) : "open";
  };
  // Each line shows the old start and end, then the new ones. Where the server gives no new end,
  // the old one is shown again, and "open" where there is none either. Ids are made fit for the
  // terminal first.
  for (const RepairSessionTimesReport& report : reports)
    for (const admin::RepairedSession& one : report.repaired)
      write_stdout(fmt::format(
          "  {}: {} .. {} -> {} .. {}\n", terminal_safe_line(one.session_id),
          rfc3339(one.old_started_at_us), text(one.old_ended_at_us), rfc3339(one.new_started_at_us),
          text(one.new_ended_at_us ? one.new_ended_at_us : one.old_ended_at_us)));
  if (is_preview && repaired > 0) invocation.say("cli-repair-backfill-timestamps-dry-run");
}

int run(const RepairArgs& args, Invocation& invocation) {
  ServerClient server = client_for_checkout(invocation);
  const CommandScope scope = command_scope(invocation, server, args.workspace, args.project);
  std::vector<admin::SessionTimes> sessions;
  std::size_t unreadable = 0;
  // The latest possible time point serves as the deadline, so the search is not cut short.
  for (const transcripts::LocalSession& session : transcripts::find_local_sessions(
           fs::current_path(), std::chrono::steady_clock::time_point::max(), invocation.env)) {
    if (auto times = times_of(session))
      sessions.push_back(*std::move(times));
    else
      ++unreadable;
  }
  const fluent::Arguments where = {
      {"workspace", scope.workspace}, {"project", scope.project}, {"unreadable", unreadable}};
  std::vector<RepairSessionTimesReport> reports;
  std::size_t repaired = 0;
  try {
    // A request takes a limited number of sessions. Were the limit 100, then 250 sessions would go
    // out as 100, 100 and 50. With no sessions no request is made, and the reports stay empty.
    for (std::size_t from = 0; from < sessions.size();
         from += RepairSessionTimesRequest::most_sessions) {
      const auto to = std::min(sessions.size(), from + RepairSessionTimesRequest::most_sessions);
      const RepairSessionTimesRequest request{scope.workspace,
                                              scope.key,
                                              {sessions.begin() + from, sessions.begin() + to},
                                              args.confirm};
      reports.push_back(about_project(scope, invocation, [&] {
        return server.post_json<RepairSessionTimesReport>("/admin/repair-session-times", request);
      }));
      repaired += reports.back().repaired.size();
    }
  } catch (const std::exception&) {
    // Earlier batches stay repaired when a later one fails, so the error then also says how many
    // were done. In a dry run the count is only of what would be repaired, and the error goes on
    // unchanged.
    if (repaired == 0 || !args.confirm) throw;
    std::throw_with_nested(Context(invocation.localizer.text(
        "cli-repair-backfill-timestamps-partly", {{"repaired", repaired}})));
  }
  // JSON is asked about first, so its readers get JSON even when there are no reports.
  if (args.json)
    invocation.print_json(record::to_json(reports));
  else if (reports.empty())
    invocation.say("cli-repair-backfill-timestamps-nothing", where);
  else
    show(reports, where, invocation);
  return 0;
}

}  // namespace

Command repair_backfill_timestamps_command() {
  return Command::of<RepairArgs>("repair-backfill-timestamps", run,
                                 {
                                     option<&RepairArgs::workspace>("workspace"),
                                     option<&RepairArgs::project>("project"),
                                     flag<&RepairArgs::confirm>("confirm"),
                                     flag<&RepairArgs::json>("json"),
                                 });
}

}  // namespace orvane::cli
