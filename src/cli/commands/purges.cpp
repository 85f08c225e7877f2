/*
 * Runs two kinds of deletion through one routine. Each command settles its target, builds a
 * request and the command line that would repeat it, and hands both to `run_purge` with one
 * callback that posts the request and one that prints the report. Unless the user has confirmed
 * without asking for a dry run, a preview pass comes first, and the real pass follows only if
 * `may_go_on` agrees. The real pass delivers waiting events both before and after the deletion.
 */
#include "cli/commands/purges.h"

#include "admin/project_changes.h"
#include "admin/session_moves.h"
#include "base/error.h"
#include "base/text.h"
#include "cli/commands/console.h"
#include "cli/commands/planned.h"
#include "cli/hook/drain.h"

namespace orvane::cli {
namespace {

using namespace std::chrono_literals;

// Events that still wait here would bring back what is purged now: the server must know their sessions first, and
// takes no more of them afterwards.
void deliver_events(const Invocation& invocation) {
  // A failed delivery is only noted, so the purge goes ahead even when events could not be sent.
  try {
    drain(invocation, {.all = 30s, .one_event = 3s, .turn = 10s});
  } catch (const std::exception& error) {
    invocation.note("cli-hook-drain-failed", {{"error", describe(error)}});
  }
}

// What both have in common. `purge` sends the request, and `show` prints its answer.
template <class Request, class Purge, class Show>
int run_purge(Request request, const Consent& consent, const std::string& again, std::string_view refusal,
              const Purge& purge, const Show& show, const Invocation& invocation) {
  // One pass, used for preview and deletion alike. It rewrites both flags of the same request, so
  // exactly one of `dry_run` and `confirm` is set. If `purge` throws, the exception leaves before
  // the report and the second delivery.
  const auto purge_and_show = [&](bool is_preview) {
    request.dry_run = is_preview;
    request.confirm = !is_preview;
    if (!is_preview) deliver_events(invocation);
    const auto report = purge(request);
    if (consent.json)
      invocation.print_json(record::to_json(report));
    else
      show(report);
    // Events that queued up while the purge ran are sent now, when the server has already handled
    // it.
    if (!is_preview) deliver_events(invocation);
  };
  // `confirm` alone skips this branch and goes straight to the real pass. With neither flag, or
  // with `dry_run` even beside `confirm`, the preview runs first.
  if (!consent.confirm || consent.dry_run) {
    purge_and_show(true);
    // `--compact` is added here because callers leave it out of `again`: a forced, compacting
    // project purge suggests a command that ends in `--force --compact --confirm`. Not going on
    // still gives exit code 0.
    if (!may_go_on(consent, again + (request.compact ? " --compact" : "") + " --confirm", refusal, invocation)) return 0;
  }
  purge_and_show(false);
  return 0;
}

// Both commands pass their collateral counts here; a count of zero prints no line.
void tell_of_others(std::uint64_t observations, std::uint64_t handoffs, const Invocation& invocation) {
  if (observations > 0) invocation.say("cli-purge-other-observations", {{"count", observations}});
  if (handoffs > 0) invocation.say("cli-purge-other-handoffs", {{"count", handoffs}});
}

// Works on both report types through the fields they share. A preview stays silent, since nothing
// has been deleted yet.
template <class Report>
void tell_what_is_left(const Report& report, const Invocation& invocation) {
  if (report.dry_run) return;
  if (report.still_in_archive) invocation.say("cli-purge-still-in-archive", {{"path", *report.still_in_archive}});
  // Files that are left replace the closing message, so neither success text appears then, even if
  // `compacted` is set.
  if (!report.files_failed.empty()) return invocation.say("cli-purge-files-left");
  invocation.say(report.compacted ? "cli-purge-compacted" : "cli-purge-gone");
}

// --- purge-project ---------------------------------------------------------------------------------------------------

struct PurgeProjectArgs {
  std::optional<std::string> workspace;
  std::optional<std::string> project;
  std::optional<std::string> project_id;
  bool confirm = false;
  bool dry_run = false;
  bool json = false;
  bool force = false;
  bool compact = false;
};

int purge_project(const PurgeProjectArgs& args, Invocation& invocation) {
  ServerClient server = client_for_checkout(invocation);
  // Settles the target once; the request, the suggested command and the note below use this result
  // rather than the raw arguments.
  const NamedProject project = named_project(invocation, server, args.workspace, args.project, args.project_id);
  const std::string again = "orvane purge-project" + option_text("--workspace", std::string_view(project.workspace)) +
                            project.option() + (args.force ? " --force" : "");
  // With `confirm` the preview may be skipped, so a target the user did not name is announced
  // before anything is deleted.
  if (args.confirm && !args.project && !args.project_id)
    invocation.note("cli-purge-project-unnamed", {{"project", project.label()}, {"command", again + " --confirm"}});
  return run_purge(
      admin::PurgeProjectRequest{.workspace = project.workspace,
                                 .project = project.name,
                                 .project_id = project.id,
                                 .force = args.force,
                                 .compact = args.compact},
      {args.confirm, args.dry_run, args.json}, again, "cli-purge-project-refusal",
      [&](const admin::PurgeProjectRequest& request) {
        return in_message(invocation, "cli-purge-project-context", [&] {
          return server.post_json<admin::PurgeProjectReport>("/admin/purge-project", request);
        });
      },
      [&](const admin::PurgeProjectReport& report) {
        // The same counts are worded as a forecast or as a result, chosen by the report's own
        // `dry_run` and not by the command's flags.
        invocation.say(report.dry_run ? "cli-purge-project-would" : "cli-purge-project-done",
                       {{"project", report.label},
                        {"pages", report.pages_deleted},
                        {"sessions", report.sessions_deleted},
                        {"observations", report.observations_deleted},
                        {"handoffs", report.handoffs_deleted},
                        {"embeddings", report.embeddings_deleted},
                        {"workstreams", report.workstreams_deleted},
                        {"runs", report.managed_runs_deleted}});
        tell_of_others(report.collateral_observations_deleted, report.collateral_handoffs_denulled, invocation);
        tell_what_is_left(report, invocation);
      },
      invocation);
}

// --- purge-session ---------------------------------------------------------------------------------------------------

struct PurgeSessionArgs {
  std::string session_id;
  std::optional<std::string> workspace;
  std::optional<std::string> project;
  bool confirm = false;
  bool dry_run = false;
  bool json = false;
  bool compact = false;
};

int purge_session(const PurgeSessionArgs& args, Invocation& invocation) {
  ServerClient server = client_for_checkout(invocation);
  const CommandScope scope = command_scope(invocation, server, args.workspace, args.project);
  // Trimmed before the check, so an id pasted with spaces around it passes, and the trimmed form
  // goes into both the request and the suggested command.
  const std::string id(text::trim(args.session_id));
  // Anything that does not parse as a UUID stops here, before events are delivered or a purge is
  // requested.
  if (!Uuid::parse(id)) throw std::runtime_error(invocation.localizer.text("cli-purge-session-no-id", {{"id", id}}));
  return run_purge(
      admin::PurgeSessionRequest{
          .workspace = scope.workspace, .project = scope.project, .session_id = id, .compact = args.compact},
      {args.confirm, args.dry_run, args.json},
      "orvane purge-session" + option_text("--workspace", std::string_view(scope.workspace)) +
          option_text("--project", std::string_view(scope.project)) + option_text("--session-id", std::string_view(id)),
      "cli-purge-session-refusal",
      [&](const admin::PurgeSessionRequest& request) {
        return in_message(invocation, "cli-purge-session-context", [&] {
          return server.post_json<admin::PurgeSessionReport>("/admin/purge-session", request);
        });
      },
      [&](const admin::PurgeSessionReport& report) {
        invocation.say(report.dry_run ? "cli-purge-session-would" : "cli-purge-session-done",
                       {{"project", scope.workspace + "/" + scope.project},
                        {"observations", report.observations_deleted},
                        {"handoffs", report.handoffs_deleted},
                        {"pages", report.pages_deleted},
                        {"runs", report.auto_improve_runs_deleted}});
        tell_of_others(report.collateral_observations_deleted, report.collateral_handoffs_denulled, invocation);
        tell_what_is_left(report, invocation);
      },
      invocation);
}

}  // namespace

Command purge_project_command() {
  using A = PurgeProjectArgs;
  // `project` and `project_id` exclude each other, so the target is never named in two ways at
  // once.
  return Command::of<A>("purge-project", purge_project,
                        {
                            option<&A::workspace>("workspace"),
                            option<&A::project>("project").excludes({"project_id"}),
                            option<&A::project_id>("project_id"),
                            flag<&A::confirm>("confirm"),
                            flag<&A::dry_run>("dry_run"),
                            flag<&A::force>("force"),
                            flag<&A::compact>("compact"),
                            flag<&A::json>("json"),
                        });
}

Command purge_session_command() {
  using A = PurgeSessionArgs;
  // The session must be named, while workspace and project may be omitted and are then left to
  // `command_scope`.
  return Command::of<A>("purge-session", purge_session,
                        {
                            option<&A::session_id>("session_id").required(),
                            option<&A::workspace>("workspace"),
                            option<&A::project>("project"),
                            flag<&A::confirm>("confirm"),
                            flag<&A::dry_run>("dry_run"),
                            flag<&A::compact>("compact"),
                            flag<&A::json>("json"),
                        });
}

}  // namespace orvane::cli
