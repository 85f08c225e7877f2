/*
 * Moves sessions between projects, purges a session, and brings misplaced sessions to the projects
 * expected for them. A move request goes through move_session() to move_single() or move_all(),
 * and both leave the work on each session to move_one(), which checks, calls wiki::move_session()
 * as a preview or for real, and fills a report. Real changes run inside a Reorganization: warnings
 * are handed to it first, then finish() is called, and only after that are its checkpoints read.
 * Previews take the same path without one. The table() methods at the end tie the members of
 * requests and reports to their JSON names.
 */
#include "admin/session_moves.h"

#include <fmt/format.h>

#include <functional>
#include <set>

#include "base/error.h"
#include "base/log.h"
#include "base/text.h"
#include "core/active_projects.h"
#include "core/directory_path.h"
#include "core/project_names.h"
#include "knowledge/sessions/page.h"
#include "knowledge/sessions/worker.h"
#include "store/care/misplaced_sessions.h"
#include "store/sessions/consolidation_queue.h"
#include "store/sessions/sessions.h"

namespace orvane::admin {
namespace {

constexpr log::Target log_admin{"orvane_mcp::admin"};

using wiki::Doing;
using wiki::SessionPages;

// Gives what follows the last slash: "/work/shop" gives "shop". Without a slash rfind() returns
// npos, and npos + 1 is 0, so the whole text comes back. An empty path, or one still ending in a
// slash, gives an empty name.
std::string last_name(std::string_view directory) {
  const std::string path = with_plain_slashes(directory);
  return path.substr(path.rfind('/') + 1);
}

// Compares the last part of the recorded directory with the destination's name, letter for letter.
// A session from "/work/shop" moved to "store" gets the warning, and one moved to "shop" gets
// none. A missing directory gives an empty name and returns early, which is why *directory can be
// read below.
std::optional<std::string> warning_of(const std::optional<std::string>& directory, const std::string& project) {
  const std::string name = last_name(directory.value_or(""));
  if (name.empty() || name == project) return std::nullopt;
  return fmt::format(
      "session cwd '{}' resolves to project '{}' by basename, not '{}'; the cwd was left as recorded. New sessions "
      "started there still land in '{}' unless a .orvane.toml marker pins project = \"{}\"; with [routing] mid_session = "
      "\"sticky\" the remaining events of this session follow it.",
      *directory, name, project, name, project);
}

// What agents and models are busy with stays where it is, unless that is forced.
void refuse_busy(db::Connection& db, const sessions::Session& session, bool is_there, Micros since) {
  const std::string id = session.id.text();
  // Being open is not enough for a refusal: is_at_work() must also find the session at work since
  // the given time, so one that was abandoned without an end can still move. A session whose own
  // record is already in the destination passes this check, as only its stray parts are left to
  // move.
  if (!is_there && !session.ended_at && sessions::is_at_work(db, session.id, since))
    throw Refusal(409, fmt::format("session {} is still open (no session end recorded); finish it or force the move "
                                   "(--force / force: true)",
                                   id));
  // This holds even for a session that is already in the destination. Jobs in any state other than
  // these two don't stand in the way.
  if (db.value<bool>("SELECT EXISTS (SELECT 1 FROM session_consolidation_jobs WHERE session_id = ?1"
                     " AND state IN ('pending', 'running'))",
                     session.id))
    throw Refusal(409, fmt::format("session {} has a pending or running consolidation job; wait for it or force the "
                                   "move (--force / force: true)",
                                   id));
}

// Counts the session's observations in each project other than the destination, the largest count
// first and ties by name. With 40 observations in A and 3 in B, a move to B lists A with 40. The
// result is empty when no observation lies elsewhere. It must be asked before the move, since
// afterwards the old places can't be told from the rows.
std::vector<SourceScope> scopes_left(db::Connection& db, const Uuid& session, const PlaceName& to) {
  std::vector<SourceScope> scopes;
  for (const db::Row& row :
       db.query("SELECT w.name, p.name, COUNT(*) AS count FROM observations o JOIN projects p ON p.id = o.project_id"
                " JOIN workspaces w ON w.id = p.workspace_id WHERE o.session_id = ?1"
                " AND NOT (w.name = ?2 AND p.name = ?3) GROUP BY p.id ORDER BY count DESC, w.name, p.name",
                session, to.workspace, to.project))
    scopes.push_back({row.get<std::string>(0), row.get<std::string>(1), row.get<std::uint64_t>(2)});
  return scopes;
}

// By rules at once, and by a model when it has time.
void write_page_anew(const sessions::Session& session, const Context& context) {
  // The move is already done when this runs, so a failure here is logged and goes no further;
  // otherwise the caller would be told that the move itself had failed.
  try {
    knowledge::write_session_page(context.wiki, session);
    // The job is written before the worker is woken, so that the worker finds it. Without a worker
    // the job just stays in the queue.
    context.store.write("consolidate_again", [&](db::Connection& db) {
      consolidation_queue::begin_again(db, session.id, now_micros());
    });
    if (context.session_worker) context.session_worker->wake();
  } catch (const std::exception& error) {
    log_admin.warn("a session has moved, but its page could not be written anew",
                   {{"session", session.id.text()}, {"error", describe(error)}});
  }
}

// Moves one session, or only previews it unless the request has confirm set; the checks are the
// same for both. A null `from` means the project in which the session is recorded. A batch passes
// its own source instead, because a session can be in the batch merely for its observations there,
// while its record belongs to another project.
SessionMoveReport move_one(const Uuid& id, const PlaceName* from, const PlaceName& to, const MoveSessionRequest& request,
                           const Context& context) {
  SessionMoveReport report{.session_id = id.text(), .dry_run = !request.confirm, .to = to};
  // Everything the report says about the state before the move is gathered in this one read, and a
  // refusal thrown here leaves before anything is changed.
  const auto session = context.store.read([&](db::Connection& db) {
    const auto found = sessions::find(db, id);
    if (!found) throw Refusal(404, fmt::format("not found: session {}", id.text()));
    const projects::Project project = projects::require(db, found->scope);
    const bool is_there = project.workspace_name == to.workspace && project.name == to.project;
    report.from = from ? *from : PlaceName{project.workspace_name, project.name};
    // This is about the session's own record. It is false when the record is already in the
    // destination, though observations left in other projects may still follow.
    report.session_moved = !is_there;
    report.source_scopes = scopes_left(db, id, to);
    // The time that counts as recent is the lifetime of an active project, or 24 hours when none
    // are tracked. It is turned into microseconds to match now_micros(): 24 hours are
    // 86,400,000,000.
    const auto lifetime = context.active_projects ? context.active_projects->lifetime() : std::chrono::hours(24);
    // Force skips both checks of refuse_busy(), the one for an open session and the one for
    // consolidation jobs.
    if (!request.force)
      refuse_busy(db, *found, is_there, now_micros() - std::chrono::microseconds(lifetime).count());
    return *found;
  });
  report.cwd = session.directory;
  report.cwd_warning = warning_of(session.directory, to.project);

  const auto moved = answering_refusals([&] {
    return wiki::move_session(context.wiki, id, {to.workspace, to.project, request.create}, request.pages,
                              context.caller, request.confirm ? Doing::really : Doing::preview);
  });
  // Set in a preview only; after a real move nothing is left that "would" be created.
  report.would_create_project = moved.is_new_project && !request.confirm;
  report.summary = {.observations = moved.count("observations"),
                    .handoffs = moved.count("handoffs"),
                    .consolidation_jobs = moved.count("session_consolidation_jobs"),
                    .auto_improve_runs = moved.count("auto_improve_runs"),
                    .auto_improve_claims = moved.count("auto_improve_scheduler_claims"),
                    .page_versions_moved = moved.page_versions,
                    .pages_regenerated = moved.retired_pages};
  // The first case that fits wins. With 3 versions moved and 1 page retired the answer is "moved";
  // with none moved and 1 retired it is "regenerated". A page that was already there is named only
  // if neither happened.
  report.page = moved.page_versions > 0   ? "moved"
                : moved.retired_pages > 0 ? "regenerated"
                : moved.has_page_there    ? "already in destination"
                                          : "none";
  report.former_readers = moved.former_readers;
  report.manifest_warning = moved.warning;
  if (request.confirm && moved.retired_pages > 0) {
    // The session was read before the move and still names its old scope. The page has to be
    // written in the new one, so a copy is corrected first.
    auto now = session;
    now.scope = moved.to;
    write_page_anew(now, context);
  }
  return report;
}

// Takes in sessions recorded in the project and also those recorded elsewhere that have
// observations in it. Each session comes once, since the condition is tested on its single row.
// The id breaks ties between equal start times, so a preview and the real run go through the same
// sessions in the same order.
std::vector<Uuid> sessions_in(db::Connection& db, const Uuid& project) {
  return db.all<Uuid>(
      "SELECT id FROM sessions WHERE project_id = ?1 OR id IN"
      " (SELECT session_id FROM observations WHERE project_id = ?1) ORDER BY started_at, id",
      project);
}

// Moves the sessions of a whole project one after another and stops at the first refusal. Callers
// must have made sure that from_project is set, as move_session() does.
http::Response move_all(const MoveSessionRequest& request, const Context& context) {
  const PlaceName from{request.from_workspace.value_or(std::string(project_names::default_workspace)),
                       *request.from_project};
  // Without a workspace of its own the destination is in the source's workspace, so a request that
  // names just two projects stays within one workspace.
  const PlaceName to{request.workspace.value_or(from.workspace), request.project};
  const projects::Project source = find_exactly(context, from.workspace, from.project);
  if (from.workspace == to.workspace && from.project == to.project)
    throw Refusal(422, "source and destination scopes are identical");
  // Previews are refused here as well, so that a preview doesn't promise a move which the real run
  // would then turn down.
  if (!request.force && is_active(context, source.scope.project))
    throw Refusal(409, fmt::format("{} is the active session's project; force the move (--force / force: true) to move "
                                   "its sessions anyway",
                                   label(source)));
  // The list is fixed before the first move. Moving changes the very rows this query selects by,
  // so it could not be asked again on the way.
  const std::vector<Uuid> sessions =
      context.store.read([&](db::Connection& db) { return sessions_in(db, source.scope.project); });
  BatchMoveReport report{.dry_run = !request.confirm, .from = from, .to = to, .total = sessions.size()};
  // Stays empty for a preview and for a project without sessions, so neither begins a
  // Reorganization, and their reports carry no checkpoint. One Reorganization spans the whole
  // batch, not one per session.
  std::optional<Reorganization> around;
  if (request.confirm && !sessions.empty())
    around.emplace(context,
                   AdmissionContext{.workspace = from.workspace,
                                    .project = from.project,
                                    .destination_workspace = to.workspace,
                                    .destination_project = to.project,
                                    .op = AdmissionOp::move_session},
                   fmt::format("move-session {} -> {}", label(from.workspace, from.project),
                               label(to.workspace, to.project)));
  // Shared by the normal end and the early one after a refusal. The checkpoints and the warning
  // are copied after around->finish(), and thus must not be read from the report earlier.
  const auto finish = [&] {
    if (!around) return;
    around->finish();
    report.pre_checkpoint = around->pre_checkpoint();
    report.checkpoint = around->checkpoint();
    report.manifest_warning = around->warning();
  };
  for (const Uuid& session : sessions) {
    try {
      report.sessions.push_back(move_one(session, &from, to, request, context));
      // Gathered with "or", so one session that would need a new project is enough to set it for
      // the batch.
      report.would_create_project |= report.sessions.back().would_create_project;
      // Each session's warning goes to the shared Reorganization, since the batch report takes its
      // own warning from there.
      if (around) around->warn(report.sessions.back().manifest_warning);
    } catch (const Refusal& refusal) {
      finish();  // those before it have moved, and stay
      // The refusal's own answer and status are kept, and the progress so far is added. If the
      // third of 5 sessions is refused, total is 5, moved is 2, and `sessions` holds those two
      // reports. In a preview these are sessions that could have moved.
      json::Object answer = refusal.answer();
      answer["session_id"] = session.text();
      answer["dry_run"] = report.dry_run;
      answer["total"] = report.total;
      answer["moved"] = report.sessions.size();
      answer["sessions"] = record::to_json(report.sessions);
      if (report.checkpoint) answer["checkpoint"] = *report.checkpoint;
      return http::Response::json(answer, refusal.status());
    }
  }
  // Counts the reports, so in a preview this is the number of sessions that would move. It is the
  // same as total here, because any refusal has returned above.
  report.moved = report.sessions.size();
  finish();
  return http::Response::json(record::to_json(report));
}

// Moves the one session named by its id. Callers must have made sure that session_id is set. A
// preview is a single call of move_one(); a real move calls it twice, first to plan and then to
// act.
SessionMoveReport move_single(const MoveSessionRequest& request, const Context& context) {
  const auto id = Uuid::parse(text::trim(*request.session_id));
  if (!id) throw Refusal(400, "session_id must be a full UUID");
  const auto workspace = context.store.read([&](db::Connection& db) -> std::string {
    const auto session = sessions::find(db, *id);
    if (!session) throw Refusal(404, fmt::format("not found: session {}", id->text()));
    // Without a workspace in the request the session stays in the one it is recorded in, and only
    // the project changes. The session is looked up even if a workspace is given, so an unknown id
    // is refused early.
    return request.workspace.value_or(projects::require(db, session->scope).workspace_name);
  });
  const PlaceName to{workspace, request.project};
  if (!request.confirm) return move_one(*id, nullptr, to, request, context);
  // All that can be refused is, before the first commit.
  MoveSessionRequest preview = request;
  preview.confirm = false;
  // The plan is also needed for its `from`: the request names only the destination, while the
  // Reorganization is described by both ends of the move.
  const SessionMoveReport planned = move_one(*id, nullptr, to, preview, context);
  Reorganization around(context,
                        {.workspace = planned.from.workspace,
                         .project = planned.from.project,
                         .destination_workspace = to.workspace,
                         .destination_project = to.project,
                         .op = AdmissionOp::move_session},
                        fmt::format("move-session {} {} -> {}", id->text(),
                                    label(planned.from.workspace, planned.from.project),
                                    label(to.workspace, to.project)));
  // The checks run again in this call, so a session that became busy after the plan is still
  // refused unless force is set.
  SessionMoveReport report = move_one(*id, nullptr, to, request, context);
  // The order matters: the move's own warning is handed over before finish(), because the report's
  // manifest_warning is overwritten below with what the Reorganization returns.
  around.warn(report.manifest_warning);
  around.finish();
  report.pre_checkpoint = around.pre_checkpoint();
  report.checkpoint = around.checkpoint();
  report.manifest_warning = around.warning();
  return report;
}

}  // namespace

http::Response move_session(const MoveSessionRequest& request, const Context& context) {
  // Equal means that both are given or neither is, and each is refused: with both it would be
  // unclear whether one session or a whole project is meant.
  if (request.session_id.has_value() == request.from_project.has_value())
    throw Refusal(400, "provide exactly one of session_id (single move) or from_project (batch)");
  // Checked before the two ways part, so it holds for single moves, batches and previews alike,
  // and force does not lift it.
  if (project_names::is_reserved(request.project))
    throw Refusal(422, fmt::format("no session belongs into {}", request.project));
  if (request.from_project) return move_all(request, context);
  return http::Response::json(record::to_json(move_single(request, context)));
}

// Removes one session, or shows what would be removed. The purge is previewed in either case, and
// a real one then runs inside a Reorganization and replaces the preview's result.
PurgeSessionReport purge_session(const PurgeSessionRequest& request, const Context& context) {
  const Doing doing = read_consent(request.confirm, request.dry_run);
  const auto id = Uuid::parse(text::trim(request.session_id));
  if (!id) throw Refusal(400, "session_id must be a full UUID");
  const projects::Project project = find_exactly(context, request.workspace, request.project);
  const auto purge = [&](Doing how) {
    return answering_refusals(
        [&] { return wiki::purge_session(context.wiki, *id, project.scope, context.caller, how); });
  };
  // For a dry run this result is the answer. For a real purge it is a rehearsal: whatever makes it
  // throw does so before a Reorganization has begun.
  wiki::PurgedSession purged = purge(Doing::preview);
  PurgeSessionReport report;
  report.session_id = id->text();
  report.workspace = request.workspace;
  report.project = request.project;
  report.dry_run = request.dry_run;
  if (doing == Doing::really) {
    Reorganization around(context,
                          {.workspace = request.workspace, .project = request.project, .op = AdmissionOp::purge_session},
                          "purge-session " + id->text());
    purged = purge(doing);
    // Has to come before the rows are moved into the report below, as it still reads removed_paths
    // from them.
    finish_purge(report, purged.rows.removed_paths, purged.warning, around, request.compact, context);
  }
  // Assigns only the sessions::Purge part of the report; the members that PurgeSessionReport
  // declares itself keep the values set above.
  static_cast<sessions::Purge&>(report) = std::move(purged.rows);
  return report;
}

// Sends each misplaced session to the project expected for it. It calls wiki::move_session()
// directly instead of move_one(), so refuse_busy() plays no part here, and a session that can't be
// moved is passed over instead of ending the run.
ReorgReport reorganize(const ReorgRequest& request, const Context& context) {
  const auto misplaced =
      context.store.read([&](db::Connection& db) { return misplaced::sessions(db, context.home); });
  ReorgReport report{.dry_run = request.dry_run};
  std::set<Uuid> projects;
  std::optional<Reorganization> around;
  // The check for an empty list also guards front(). The sessions may have different destinations,
  // so the context names the workspace of the first one and no destination.
  if (!request.dry_run && !misplaced.empty())
    around.emplace(context,
                   AdmissionContext{.workspace = misplaced.front().project.workspace_name,
                                    .op = AdmissionOp::move_session},
                   "reorg");
  for (const misplaced::Session& session : misplaced) {
    const projects::Project& expected = session.expected;
    try {
      const auto moved = wiki::move_session(context.wiki, session.id, {expected.workspace_name, expected.name},
                                            SessionPages::move, context.caller,
                                            request.dry_run ? Doing::preview : Doing::really);
      report.summary.observations_updated += moved.count("observations");
      if (around) around->warn(moved.warning);
    } catch (const std::exception& error) {
      // A closed project, or a page in the way: the others move all the same.
      log_admin.warn("a session stays in the project where it is",
                     {{"session", session.id.text()}, {"error", describe(error)}});
      continue;
    }
    // Reached only when the move or its preview went through, so the plan and the summary leave
    // out the sessions that were passed over. In a dry run they tell what would happen.
    ++report.summary.sessions_moved;
    // A set of ids, so each destination counts once: three sessions going to two projects give
    // sessions_moved 3 and distinct_new_projects 2. Projects with the same name in different
    // workspaces count separately.
    projects.insert(expected.scope.project);
    report.plan.push_back({session.id.text(), session.directory, expected.name});
  }
  report.summary.distinct_new_projects = projects.size();
  if (around) around->finish();
  return report;
}

// --- Records ---------------------------------------------------------------------------------------------------------

using record::defaulted, record::optional, record::required;

// The table is a local static, built on the first call and shared afterwards. Session_id and
// from_project are both optional here because a table entry describes one field; that exactly one
// must be given is checked in move_session().
const record::Table& MoveSessionRequest::table() {
  using R = MoveSessionRequest;
  static const auto table = record::Table::of<R>("MoveSessionRequest", {
      optional<&R::session_id>("session_id").left_out(),
      optional<&R::from_workspace>("from_workspace").left_out(),
      optional<&R::from_project>("from_project").left_out(),
      optional<&R::workspace>("workspace").left_out(),
      required<&R::project>("project"),
      defaulted<&R::pages>("pages"),
      defaulted<&R::confirm>("confirm"),
      defaulted<&R::force>("force"),
      defaulted<&R::create>("create"),
  });
  return table;
}

// The quoted names are what clients see and may differ from the C++ ones, as "ScopeName" does
// here. Changing a member's name is harmless to them, changing the quoted text is not.
const record::Table& PlaceName::table() {
  static const auto table = record::Table::of<PlaceName>("ScopeName", {
      required<&PlaceName::workspace>("workspace"),
      required<&PlaceName::project>("project"),
  });
  return table;
}

const record::Table& SourceScope::table() {
  using S = SourceScope;
  static const auto table = record::Table::of<S>("SourceScope", {
      required<&S::workspace>("workspace"),
      required<&S::project>("project"),
      required<&S::observations>("observations"),
  });
  return table;
}

const record::Table& SessionMoveCounts::table() {
  using C = SessionMoveCounts;
  static const auto table = record::Table::of<C>("SessionMoveSummary", {
      required<&C::observations>("observations"),
      required<&C::handoffs>("handoffs"),
      required<&C::consolidation_jobs>("consolidation_jobs"),
      required<&C::auto_improve_runs>("auto_improve_runs"),
      required<&C::auto_improve_claims>("auto_improve_claims"),
      required<&C::page_versions_moved>("page_versions_moved"),
      required<&C::pages_regenerated>("pages_regenerated"),
  });
  return table;
}

// Used for a single answer and also for each entry of `sessions` in a batch, so a change here
// shows in both.
const record::Table& SessionMoveReport::table() {
  using R = SessionMoveReport;
  static const auto table = record::Table::of<R>("MoveSessionResponse", {
      required<&R::session_id>("session_id"),
      required<&R::dry_run>("dry_run"),
      required<&R::session_moved>("session_moved"),
      defaulted<&R::would_create_project>("would_create_project").left_out(),
      defaulted<&R::source_scopes>("source_scopes").left_out(),
      required<&R::from>("from"),
      required<&R::to>("to"),
      required<&R::summary>("summary"),
      required<&R::page>("page"),
      defaulted<&R::former_readers>("former_readers").left_out(),
      optional<&R::cwd>("cwd").left_out(),
      optional<&R::cwd_warning>("cwd_warning").left_out(),
      optional<&R::pre_checkpoint>("pre_checkpoint").left_out(),
      optional<&R::checkpoint>("checkpoint").left_out(),
      optional<&R::manifest_warning>("manifest_warning").left_out(),
  });
  return table;
}

const record::Table& BatchMoveReport::table() {
  using R = BatchMoveReport;
  static const auto table = record::Table::of<R>("BatchMoveReport", {
      required<&R::dry_run>("dry_run"),
      defaulted<&R::would_create_project>("would_create_project").left_out(),
      required<&R::from>("from"),
      required<&R::to>("to"),
      required<&R::total>("total"),
      required<&R::moved>("moved"),
      required<&R::sessions>("sessions"),
      optional<&R::pre_checkpoint>("pre_checkpoint").left_out(),
      optional<&R::checkpoint>("checkpoint").left_out(),
      optional<&R::manifest_warning>("manifest_warning").left_out(),
  });
  return table;
}

// Confirm and dry_run may both be absent; what the pair then means is decided by read_consent(),
// not here.
const record::Table& PurgeSessionRequest::table() {
  using R = PurgeSessionRequest;
  static const auto table = record::Table::of<R>("PurgeSessionRequest", {
      required<&R::workspace>("workspace"),
      required<&R::project>("project"),
      required<&R::session_id>("session_id"),
      defaulted<&R::confirm>("confirm"),
      defaulted<&R::compact>("compact"),
      defaulted<&R::dry_run>("dry_run"),
  });
  return table;
}

// Lists the members inherited from sessions::Purge beside the report's own, since a reader of the
// JSON gets them as one flat object.
const record::Table& PurgeSessionReport::table() {
  using R = PurgeSessionReport;
  static const auto table = record::Table::of<R>("SessionPurgeReport", with_purge_fields<sessions::Purge>({
      required<&R::session_id>("session_id"),
      required<&R::workspace>("workspace"),
      required<&R::project>("project"),
      required<&R::observations_deleted>("observations_deleted"),
      required<&R::handoffs_deleted>("handoffs_deleted"),
      required<&R::pages_deleted>("pages_deleted"),
      required<&R::auto_improve_runs_deleted>("auto_improve_runs_deleted"),
      required<&R::removed_paths>("removed_paths"),
      required<&R::collateral_observations_deleted>("collateral_observations_deleted"),
      required<&R::collateral_handoffs_denulled>("collateral_handoffs_denulled"),
  }));
  return table;
}

const record::Table& ReorgRequest::table() {
  static const auto table = record::Table::of<ReorgRequest>("ReorgRequest", {
      defaulted<&ReorgRequest::dry_run>("dry_run"),
  });
  return table;
}

// new_project carries the name alone, without its workspace, so two entries with the same name can
// mean different projects.
const record::Table& ReorgPlanEntry::table() {
  using E = ReorgPlanEntry;
  static const auto table = record::Table::of<E>("ReorgPlanEntry", {
      required<&E::session_id>("session_id"),
      required<&E::cwd>("cwd"),
      required<&E::new_project>("new_project"),
  });
  return table;
}

const record::Table& ReorgSummary::table() {
  using S = ReorgSummary;
  static const auto table = record::Table::of<S>("ReorgSummaryJson", {
      required<&S::sessions_moved>("sessions_moved"),
      required<&S::observations_updated>("observations_updated"),
      required<&S::pages_graveyarded>("pages_graveyarded"),
      required<&S::distinct_new_projects>("distinct_new_projects"),
  });
  return table;
}

const record::Table& ReorgReport::table() {
  using R = ReorgReport;
  static const auto table = record::Table::of<R>("ReorgReport", {
      required<&R::dry_run>("dry_run"),
      required<&R::plan>("plan"),
      required<&R::summary>("summary"),
  });
  return table;
}

}  // namespace orvane::admin
