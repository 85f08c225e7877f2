/*
 * Implements three commands that ask the server to put sessions under another project or to report
 * those that landed in the wrong one. Each handler checks its arguments, sends one request at a
 * time and prints the decoded report, either as JSON or as localized text with tables. Moving is
 * done in two passes over the same request: a preview with confirm off, then, once consent is
 * there, the real one. The reorganising command previews only for a dry run or when it can ask
 * somebody, and the audit changes nothing here. The command builders at the end bind the argument
 * structs to the handlers.
 */
#include "cli/commands/session_moves.h"

#include <fmt/ranges.h>

#include <set>

#include "admin/audit_contamination.h"
#include "admin/session_moves.h"
#include "base/error.h"
#include "base/text.h"
#include "cli/commands/console.h"
#include "cli/commands/planned.h"

namespace orvane::cli {
namespace {

using admin::SessionMoveReport;

// Gives "workspace/project", the form in which the reports below name a place, for instance
// "default/site".
std::string label(const admin::PlaceName& place) { return place.workspace + "/" + place.project; }

// --- move-session ----------------------------------------------------------------------------------------------------

struct MoveSessionArgs {
  // Names the one session to move; it decides the kind of move only as long as from_project is
  // absent.
  std::optional<std::string> session_id;
  // Its presence turns the command into a batch move: the reply is then read as a BatchMoveReport
  // instead of a SessionMoveReport.
  std::optional<std::string> from_project;
  std::optional<std::string> from_workspace;
  std::string to;
  // Sent on as given; unlike the source workspace it is not resolved by command_scope first.
  std::optional<std::string> to_workspace;
  // The default is left out of the repeated command line that move_session composes, so the two
  // must stay in step.
  wiki::SessionPages pages = wiki::SessionPages::move;
  // Has no effect together with dry_run, which wins when the request is built.
  bool confirm = false;
  bool dry_run = false;
  bool json = false;
  bool force = false;
  bool create = false;
};

// Serves both previews and finished moves, since both kinds of report carry the same
// would_create_project member.
void tell_of_new_project(bool is_new, const admin::PlaceName& to, const Invocation& invocation) {
  if (is_new) invocation.say("cli-move-session-new-project", {{"project", label(to)}});
}

// Takes a set so that a person who could read several sessions is named once and the names come
// out sorted; an empty set prints nothing.
void tell_of_former_readers(const std::set<std::string>& people, const Invocation& invocation) {
  if (!people.empty())
    invocation.say("cli-project-former-readers", {{"people", fmt::format("{}", fmt::join(people, ", "))}});
}

// Prints a single move. The wording of the headline follows report.dry_run as the server returned
// it, not the flag that the user gave.
void show(const SessionMoveReport& report, const Invocation& invocation) {
  invocation.say(report.dry_run ? "cli-move-session-would" : "cli-move-session-done",
                 {{"session", report.session_id}, {"from", label(report.from)}, {"to", label(report.to)}});
  tell_of_new_project(report.would_create_project, report.to, invocation);
  const admin::SessionMoveCounts& counts = report.summary;
  // Runs and claims are shown as one number: 2 runs and 1 claim appear as 3.
  invocation.say("cli-move-session-counts", {{"observations", counts.observations},
                                             {"handoffs", counts.handoffs},
                                             {"jobs", counts.consolidation_jobs},
                                             {"runs", counts.auto_improve_runs + counts.auto_improve_claims},
                                             {"page", report.page},
                                             {"versions", counts.page_versions_moved}});
  // Moving it back later would not divide it again.
  if (report.source_scopes.size() > 1) {
    // A session that came from one scope gets no such list; with two or more, each is printed with
    // its own count of observations.
    invocation.say("cli-move-session-gathered", {{"to", label(report.to)}});
    // These lines go straight to stdout, so the workspace and project names are made fit for a
    // terminal here.
    for (const admin::SourceScope& scope : report.source_scopes)
      write_stdout(fmt::format("    {}/{}: {}\n", terminal_safe_line(scope.workspace),
                               terminal_safe_line(scope.project), scope.observations));
  }
  if (report.cwd_warning) invocation.say("cli-project-warning", {{"warning", *report.cwd_warning}});
  tell_of_former_readers({report.former_readers.begin(), report.former_readers.end()}, invocation);
}

// Prints a batch move: headline, table of sessions, then one common list of former readers instead
// of one for each session.
void show(const admin::BatchMoveReport& report, const Invocation& invocation) {
  invocation.say(report.dry_run ? "cli-move-session-would-all" : "cli-move-session-done-all",
                 {{"moved", report.moved}, {"total", report.total}, {"from", label(report.from)}, {"to", label(report.to)}});
  tell_of_new_project(report.would_create_project, report.to, invocation);
  // Without sessions the headline already says all, and neither an empty table nor a list of
  // readers follows.
  if (report.sessions.empty()) return;
  std::vector<std::vector<std::string>> rows;
  // The cells must stand in the order of the headings passed to in_columns below; a session
  // without a directory gets an empty cell, so that every row has five.
  for (const SessionMoveReport& session : report.sessions)
    rows.push_back({session.session_id, fmt::to_string(session.summary.observations),
                    fmt::to_string(session.summary.handoffs), session.page, session.cwd.value_or("")});
  write_stdout(
      in_columns(invocation.localizer, {"session", "observations", "handoffs", "page", "directory"}, std::move(rows)));
  // Merges the readers of all sessions: if Ann is in two reports and Bob in one, the result is
  // "Ann, Bob".
  std::set<std::string> people;
  for (const SessionMoveReport& session : report.sessions)
    people.insert(session.former_readers.begin(), session.former_readers.end());
  tell_of_former_readers(people, invocation);
}

// Sends the request once and prints the answer. Report must fit the request, because the same
// endpoint serves both kinds of move and the type alone decides how the reply is decoded and which
// show is called.
template <class Report>
void move(const admin::MoveSessionRequest& request, ServerClient& server, bool as_json, const Invocation& invocation) {
  const auto report = in_message(invocation, "cli-move-session-context", [&] {
    return server.post_json<Report>("/admin/move-session", request);
  });
  // Told before the report and in JSON mode too, where show, with its other warnings, is not
  // called.
  if (report.manifest_warning) invocation.note("cli-project-warning", {{"warning", *report.manifest_warning}});
  if (as_json)
    invocation.print_json(record::to_json(report));
  else
    show(report, invocation);
}

// Runs the move as a preview and then, if allowed, for real. The lambda holds the request by
// reference, so that setting confirm between the two calls is all that distinguishes them.
int move_session(const MoveSessionArgs& args, Invocation& invocation) {
  // Blank values are turned away before a client exists, so a mistyped option fails without a
  // request to the server.
  refuse_blank(args.from_workspace, "--from-workspace");
  refuse_blank(args.from_project, "--from-project");
  refuse_blank(args.to_workspace, "--to-workspace");
  refuse_blank(args.to, "--to");
  ServerClient server = client_for_checkout(invocation);
  // With both --confirm and --dry-run the request carries confirm = false, so the first pass stays
  // a preview.
  admin::MoveSessionRequest request{.session_id = args.session_id,
                                    .from_project = args.from_project,
                                    .workspace = args.to_workspace,
                                    .project = args.to,
                                    .pages = args.pages,
                                    .confirm = args.confirm && !args.dry_run,
                                    .force = args.force,
                                    .create = args.create};
  // The source workspace is settled once, before the preview; both passes and the suggested
  // command line then name the same one.
  if (args.from_project)
    request.from_workspace = command_scope(invocation, server, args.from_workspace, args.from_project).workspace;
  const auto run = [&] {
    if (args.from_project)
      move<admin::BatchMoveReport>(request, server, args.json, invocation);
    else
      move<SessionMoveReport>(request, server, args.json, invocation);
  };
  run();
  // A confirmed request has already done the move in the first pass; going on would send it a
  // second time.
  if (request.confirm) return 0;
  // Rebuilds the command line that would carry out this preview. Any new option that changes the
  // outcome must be added here too, or the suggested command would do something else than what was
  // previewed.
  std::string again = "orvane move-session";
  // The session id is quoted for the shell because the line is meant to be pasted.
  if (args.session_id) again += " " + text::shell_quoted(*args.session_id);
  again += option_text("--from-project", args.from_project) + option_text("--from-workspace", request.from_workspace) +
           option_text("--to", std::string_view(args.to)) + option_text("--to-workspace", args.to_workspace);
  if (args.pages != wiki::SessionPages::move) again += option_text("--pages", record::name(args.pages));
  if (args.force) again += " --force";
  if (args.create) again += " --create";
  // Returning here leaves the preview as the only thing done. The text passed in ends in "
  // --confirm", so running it skips the question.
  if (!may_go_on({args.confirm, args.dry_run, args.json}, again + " --confirm", "", invocation)) return 0;
  request.confirm = true;
  run();
  return 0;
}

// --- reorg -----------------------------------------------------------------------------------------------------------

struct ReorgArgs {
  bool confirm = false;
  bool dry_run = false;
  bool json = false;
};

// Asks the server to sort sessions into new projects, with a preview first if somebody can be
// asked. A script without a terminal goes directly to the real run unless it passes --dry-run.
int reorg(const ReorgArgs& args, Invocation& invocation) {
  // Returns whether the plan had entries, which tells the caller if there is anything to ask
  // about.
  const auto run = [&](bool is_preview) {
    const auto report = ask_server(invocation, "cli-reorg-context", [&](ServerClient& server) {
      return server.post_json<admin::ReorgReport>("/admin/reorg", admin::ReorgRequest{is_preview});
    });
    if (args.json) {
      invocation.print_json(record::to_json(report));
    } else if (report.plan.empty()) {
      // Stands before the test of dry_run, so an empty plan reads the same in a preview and in a
      // real run.
      invocation.say("cli-reorg-nothing");
    } else if (report.dry_run) {
      invocation.say("cli-reorg-would", {{"count", report.plan.size()}});
      std::vector<std::vector<std::string>> rows;
      for (const admin::ReorgPlanEntry& entry : report.plan) rows.push_back({entry.session_id, entry.new_project, entry.cwd});
      write_stdout(in_columns(invocation.localizer, {"session", "project", "directory"}, std::move(rows)));
    } else {
      invocation.say("cli-reorg-done", {{"count", report.summary.sessions_moved},
                                        {"observations", report.summary.observations_updated},
                                        {"projects", report.summary.distinct_new_projects}});
    }
    return !report.plan.empty();
  };
  // Nothing is hidden or lost by it, so that scripts need no consent.
  const bool asks = !args.confirm && !args.json && is_terminal(stdin) && is_terminal(stderr);
  // Standard output is not among the conditions above: with it piped to a file, the command still
  // previews and asks.
  if (args.dry_run || asks) {
    const bool has_plan = run(true);
    if (args.dry_run || !has_plan) return 0;
    // Control reaches the real run whenever confirm returns, so a refusal has to leave by an
    // exception.
    confirm(invocation.localizer.text("cli-planned-question"));
  }
  // Sends a new request that does not contain the previewed plan; the figures printed are those of
  // this second answer.
  run(false);
  return 0;
}

// --- audit-contamination ---------------------------------------------------------------------------------------------

struct AuditArgs {
  std::optional<std::string> workspace;
  std::optional<std::string> project;
  bool json = false;
};

// Fetches the findings for one project, or with an empty query when neither option is given, and
// prints one line for each.
int audit_contamination(const AuditArgs& args, Invocation& invocation) {
  // One option without the other is refused: the query below reads both values once the workspace
  // is there.
  if (args.workspace.has_value() != args.project.has_value())
    throw std::runtime_error("--workspace and --project must be provided together");
  const auto report = ask_server(invocation, "cli-audit-contamination-context", [&](ServerClient& server) {
    QueryPairs query;
    if (args.workspace) query = {{"workspace", *args.workspace}, {"project", *args.project}};
    return server.get_json<admin::ContaminationReport>("/admin/audit-contamination", query);
  });
  // Comes before the test for no findings, so JSON is printed for an empty report as well.
  if (args.json) {
    invocation.print_json(with_all_members(report));
    return 0;
  }
  if (report.findings.empty()) {
    invocation.say("cli-audit-contamination-nothing");
    return 0;
  }
  invocation.say("cli-audit-contamination-found", {{"sessions", report.summary.sessions_misbucketed},
                                                   {"projects", report.summary.project_name_collisions}});
  for (const admin::ContaminationFinding& finding : report.findings) {
    const std::string where = finding.landed_workspace + "/" + finding.landed_project;
    // An expected project marks a finding about a session; without one the finding is about a
    // project name, and the counts of that kind are shown. Members that are absent appear as "?"
    // or 0.
    if (finding.expected_project)
      invocation.say("cli-audit-contamination-session", {{"session", finding.entity_id},
                                                         {"project", where},
                                                         {"directory", finding.cwd.value_or("?")},
                                                         {"expected", *finding.expected_project}});
    else
      invocation.say("cli-audit-contamination-project", {{"project", where},
                                                         {"pages", finding.pages.value_or(0)},
                                                         {"sessions", finding.sessions.value_or(0)},
                                                         {"others", finding.peer_projects.value_or("?")}});
  }
  // The exit status is 0 with or without findings; a script has to look at the output.
  return 0;
}

}  // namespace

// Ties session_id to from_project, because move_session needs one of them to know what to move.
Command move_session_command() {
  using A = MoveSessionArgs;
  return Command::of<A>("move-session", move_session,
                        {
                            positional<&A::session_id>("session_id").or_else("from_project"),
                            option<&A::from_project>("from_project"),
                            option<&A::from_workspace>("from_workspace"),
                            option<&A::to>("to").required(),
                            option<&A::to_workspace>("to_workspace"),
                            option<&A::pages>("pages"),
                            flag<&A::confirm>("confirm"),
                            flag<&A::dry_run>("dry_run"),
                            flag<&A::force>("force"),
                            flag<&A::create>("create"),
                            flag<&A::json>("json"),
                        });
}

Command reorg_command() {
  using A = ReorgArgs;
  return Command::of<A>("reorg", reorg,
                        {flag<&A::confirm>("confirm"), flag<&A::dry_run>("dry_run"), flag<&A::json>("json")});
}

Command audit_contamination_command() {
  using A = AuditArgs;
  return Command::of<A>(
      "audit-contamination", audit_contamination,
      {option<&A::workspace>("workspace"), option<&A::project>("project"), flag<&A::json>("json")});
}

}  // namespace orvane::cli
