/*
 * Renames, moves, merges and purges whole projects, lets one project take over another's identity,
 * and defines the records in which requests and answers travel. Each operation looks up its
 * projects before it changes anything and runs the store or wiki call inside answering_refusals.
 * Move, merge and purge can be previewed: the same call runs with Doing::preview, and the function
 * returns before a Reorganization exists. A confirmed run builds the Reorganization first, changes
 * the data, corrects the active projects, and then closes it to get the checkpoint and warning for
 * the report.
 */
#include "admin/project_changes.h"

#include <fmt/format.h>

#include <functional>

#include "core/active_projects.h"
#include "store/projects/identity_adoption.h"
#include "store/projects/lookup.h"
#include "store/projects/workspaces.h"
#include "store/sessions/sessions.h"

namespace orvane::admin {
namespace {

using wiki::Doing;

// Older versions don't count: a page with five versions, one of them latest, adds 1. Callers ask
// before the change, while the rows still belong to the source.
std::uint64_t count_pages(const Context& context, const Uuid& project) {
  return context.store.read([&](db::Connection& db) {
    return db.value<std::uint64_t>("SELECT COUNT(*) FROM pages WHERE project_id = ?1 AND is_latest = 1", project);
  });
}

// Finds the project in the destination workspace that a move would run into. An exact name match
// wins; failing that, a project with the same identity text counts, even under another name.
// Moving 'api' to a workspace without an 'api' but with a 'backend' of the same identity returns
// 'backend'. An unknown workspace gives nothing, and the move goes on as a plain one.
std::optional<projects::Project> namesake_in(const Context& context, const projects::Project& project,
                                             const std::string& workspace_name) {
  return context.store.read([&](db::Connection& db) -> std::optional<projects::Project> {
    const auto workspace = workspaces::find(db, workspace_name);
    if (!workspace) return std::nullopt;
    if (auto namesake = projects::find_exactly(db, *workspace, project.name)) return namesake;
    // Both sides need an identity, so two projects that lack one are not taken for the same. The
    // first match ends the loop, which is why the element can be moved out.
    for (projects::Project& other : projects::all(db))
      if (other.scope.workspace == *workspace && other.identity && project.identity &&
          other.identity->text == project.identity->text)
        return std::move(other);
    return std::nullopt;
  });
}

// block has no case of its own: it goes through default, as would a value added later.
wiki::OnConflict policy_of(ConflictPolicy policy) {
  switch (policy) {
    case ConflictPolicy::overwrite: return wiki::OnConflict::overwrite;
    case ConflictPolicy::duplicate: return wiki::OnConflict::duplicate;
    default: return wiki::OnConflict::block;
  }
}

// Always throws, so move_project gets past it only without a namesake or with the merge allowed.
// Only the page count is measured; the other numbers under "discarded" are fixed at 0.
void refuse_lossy_merge(const projects::Project& project, const projects::Project& namesake, std::uint64_t pages) {
  throw Refusal(
      409,
      fmt::format("the destination workspace already holds a project named '{}', so this move would merge the two: its "
                  "{} latest page(s) and all its sessions become that project's, and '{}' is gone afterwards; to merge, "
                  "re-run with --allow-lossy-merge (allow_lossy_merge=true)",
                  namesake.name, pages, label(project)),
      {{"strategy", "copy-purge"},
       {"discarded", json::Object{{"pages_copied", pages}, {"sessions", 0}, {"observations", 0}, {"handoffs", 0}}}});
}

// Joins the moving project into the namesake and completes the report that move_project began.
// pages_copied stays as counted there, while the fields that describe a plain move are replaced.
MoveProjectReport merge_into_namesake(const MoveProjectRequest& request, const projects::Project& project,
                                      const projects::Project& namesake, Doing doing, const Context& context,
                                      MoveProjectReport report) {
  wiki::Relocated moved;
  try {
    // BlockedPages is caught here for the sake of its paths: they go into the 409 as "conflicts",
    // so the caller learns which pages stood in the way.
    moved = wiki::join_projects(context.wiki, project, namesake, policy_of(request.on_conflict), context.caller, doing);
  } catch (const wiki::BlockedPages& blocked) {
    throw Refusal(409, blocked.what(), {{"conflicts", record::to_json(blocked.paths())}});
  }
  // A namesake found by identity may have another name, so the label built from the moving
  // project's name can be wrong by now.
  report.to = label(namesake);
  report.merged_into_existing = true;
  report.moved_via = "copy-purge";
  // A preview comes through here too and must not claim that the source is gone.
  report.source_purged = doing == Doing::really;
  report.workstreams_moved = moved.count("workstreams");
  report.sessions_moved = moved.count("sessions");
  report.new_readers = std::move(moved.new_readers);
  report.former_readers = std::move(moved.former_readers);
  for (wiki::PageConflict& conflict : moved.conflicts)
    report.conflicts.push_back({std::move(conflict.path), std::move(conflict.moved_to)});
  report.manifest_warning = std::move(moved.warning);
  return report;
}

}  // namespace

// --- Names -----------------------------------------------------------------------------------------------------------

RenameProjectAnswer rename_project(const RenameProjectRequest& request, const Context& context) {
  const projects::Project project = find_exactly(context, request.workspace, request.from, request.project_id);
  // project was read before the write, so 'from' is the old stored name, also when the request
  // gave only a project_id.
  RenameProjectAnswer answer{.workspace = request.workspace,
                             .from = project.name,
                             .to = request.to,
                             .pages = count_pages(context, project.scope.project),
                             .dry_run = request.dry_run};
  answering_refusals([&] {
    try {
      context.store.write("rename_project", [&](db::Connection& db) {
        // A dry run carries out the real rename in a transaction that is rolled back, so a taken
        // name is refused just as it would be in earnest.
        if (request.dry_run) db.roll_back_at_end();
        projects::rename(db, project.scope, request.to, context.caller.user_id);
      });
    } catch (const StoreError& error) {
      if (error.kind() != StoreError::Kind::project_name_taken) throw;
      // Whoever renames a folder has worked in it since.
      throw Refusal(422, fmt::format("{}; `orvane merge-project` makes one project of the two", error.what()));
    }
  });
  // After the rollback the stored name is the old one, so the wiki has nothing to refresh.
  if (request.dry_run) return answer;
  answer.manifest_warning = context.wiki.refresh_renamed_scope(project.scope);
  return answer;
}

// Finds both projects by id alone, since the name passed is nullopt. There is no preview: the
// write takes effect at once. 'previous' comes from the project as read before the write,
// 'project' from the result of the adoption.
AdoptIdentityAnswer adopt_project_identity(const AdoptIdentityRequest& request, const Context& context) {
  const projects::Project project = find_exactly(context, request.workspace, std::nullopt, request.project_id);
  const projects::Project from = find_exactly(context, request.workspace, std::nullopt, request.from_project_id);
  const auto adopted = answering_refusals([&] {
    return context.store.write("adopt_project_identity", [&](db::Connection& db) {
      return projects::adopt_identity(db, project, from, request.archive_name, context.caller.user_id);
    });
  });
  AdoptIdentityAnswer answer{.workspace = request.workspace,
                             .project = adopted.project,
                             .previous = project.name,
                             .archived = adopted.archived,
                             .identity = adopted.identity.text};
  // The adoption concerns both projects, so both scopes are refreshed, after the write has ended.
  for (const projects::Project* changed : {&project, &from})
    if (auto warning = context.wiki.refresh_renamed_scope(changed->scope)) answer.manifest_warning = std::move(warning);
  return answer;
}

// --- Moving and merging ----------------------------------------------------------------------------------------------

MoveProjectReport move_project(const MoveProjectRequest& request, const Context& context) {
  // All checks down to the namesake come before the preview branch. A preview therefore also needs
  // force for an active project, and allow_lossy_merge where the destination has a namesake.
  const Doing doing = read_consent(request.confirm, request.dry_run);
  // Within one workspace, namesake_in would find the project itself, and the move would become a
  // merge of the project with itself.
  if (request.from_workspace == request.to_workspace)
    throw Refusal(422, "from_workspace and to_workspace are identical; use rename-project instead");
  const projects::Project project = find_exactly(context, request.from_workspace, request.project, request.project_id);
  refuse_to_move_reserved(project);
  if (!request.force && is_active(context, project.scope.project))
    throw Refusal(409, fmt::format("{} is the active session's project; a live move risks stale-cache writes. Re-run "
                                   "with force=true to proceed.",
                                   label(project)));
  // 'to' assumes that the project keeps its name; merge_into_namesake corrects it if need be. The
  // pages are counted now, while they are still the source's.
  MoveProjectReport report{.from = label(project),
                           .to = label(request.to_workspace, project.name),
                           .moved_via = "true-move",
                           .pages_copied = count_pages(context, project.scope.project),
                           .dry_run = request.dry_run};
  const auto namesake = namesake_in(context, project, request.to_workspace);
  if (namesake && !request.allow_lossy_merge) refuse_lossy_merge(project, *namesake, report.pages_copied);

  // Can run only once, because it moves report out. A preview returns its result directly; a
  // confirmed run calls it after the Reorganization has read report.from and report.to for its
  // title.
  const auto move = [&] {
    return answering_refusals([&] {
      if (namesake)
        return merge_into_namesake(request, project, *namesake, doing, context, std::move(report));
      const auto moved = wiki::move_project(context.wiki, project, request.to_workspace, context.caller, doing);
      report.sessions_moved = moved.count("sessions");
      report.workstreams_moved = moved.count("workstreams");
      report.new_readers = moved.new_readers;
      report.former_readers = moved.former_readers;
      report.manifest_warning = moved.warning;
      return std::move(report);
    });
  };
  if (doing == Doing::preview) return move();
  // In a merge the destination is named after the namesake: 'api' joining 'backend' gives
  // destination_project 'backend'.
  Reorganization around(context,
                        {.workspace = project.workspace_name,
                         .project = project.name,
                         .destination_workspace = request.to_workspace,
                         .destination_project = namesake ? namesake->name : project.name,
                         .op = AdmissionOp::move_project},
                        fmt::format("move-project {} -> {}", report.from, report.to));
  MoveProjectReport moved = move();
  if (ActiveProjects* const active = context.active_projects) {
    // The store is asked what became of the id. If it still exists, the active entry follows the
    // project to its new workspace; if a merge has used it up, the entry is dropped, as it would
    // point to a project that is gone.
    const auto now = context.store.read([&](db::Connection& db) { return projects::get(db, project.scope.project); });
    if (now)
      active->move_project(project.scope.project, now->scope.workspace);
    else
      active->forget_project(project.scope.project);
  }
  // The order matters: the move's own warning goes in before finish, and the checkpoints and the
  // warning are read back after it, so the report carries what the whole reorganization ended
  // with.
  around.warn(moved.manifest_warning);
  around.finish();
  moved.pre_checkpoint = around.pre_checkpoint();
  moved.checkpoint = around.checkpoint();
  moved.manifest_warning = around.warning();
  return moved;
}

// Merges one project into another of the same workspace. There is no dry_run to ask for: without
// confirm the run is a preview, and the report's dry_run is the opposite of confirm. Pages are
// joined with OnConflict::join, so unlike a move it takes no conflict policy from the request.
// Only the source is checked for being reserved.
MergeProjectReport merge_project(const MergeProjectRequest& request, const Context& context) {
  const projects::Project from = find_exactly(context, request.workspace, request.from, request.from_project_id);
  const projects::Project into = find_exactly(context, request.workspace, request.into, request.into_project_id);
  // Compares the scopes found, not the request's fields, so one project given once by name and
  // once by id is caught.
  if (from.scope == into.scope) throw Refusal(400, "source and target project must be different");
  refuse_to_move_reserved(from);
  const Doing doing = request.confirm ? Doing::really : Doing::preview;
  const auto merge = [&] {
    return answering_refusals(
        [&] {
          // Sits inside the lambda, so a preview meets this check too, and a confirmed run makes
          // it right before the join. Without active projects there is no lifetime to measure by,
          // and the check is skipped.
          if (!request.force && context.active_projects) {
            // Looks back one lifetime from now. If that is 30 minutes, 1,800,000,000 microseconds
            // are subtracted, and at 12:00 since is 11:30.
            const Micros since = now_micros() - std::chrono::microseconds(context.active_projects->lifetime()).count();
            const auto open = context.store.read(
                [&](db::Connection& db) { return sessions::count_at_work(db, from.scope.project, since); });
            // Thrown as a StoreError, with the count as its text, to leave through
            // answering_refusals like an error of the store itself.
            if (open > 0) throw StoreError(StoreError::Kind::project_sessions_open, fmt::to_string(open));
          }
          return wiki::join_projects(context.wiki, from, into, wiki::OnConflict::join, context.caller, doing);
        },
        request.confirm ? 409 : 404);
  };
  // Serves the preview and the confirmed run. Labels and ids come from the projects as read before
  // the merge, so the source can be named after it is gone. checkpoint and manifest_warning stay
  // empty until the confirmed run sets them.
  const auto report_of = [&](const wiki::Relocated& merged) {
    return MergeProjectReport{.from = label(from),
                              .into = label(into),
                              .from_project_id = from.scope.project.text(),
                              .into_project_id = into.scope.project.text(),
                              .dry_run = !request.confirm,
                              .page_versions = merged.count("pages"),
                              .sessions = merged.count("sessions"),
                              .observations = merged.count("observations"),
                              .handoffs = merged.count("handoffs"),
                              .workstreams = merged.count("workstreams"),
                              .page_conflicts = merged.conflicts.size(),
                              .new_readers = merged.new_readers,
                              .former_readers = merged.former_readers};
  };
  if (doing == Doing::preview) return report_of(merge());
  Reorganization around(context,
                        {.workspace = request.workspace,
                         .project = from.name,
                         .destination_workspace = request.workspace,
                         .destination_project = into.name,
                         .op = AdmissionOp::move_project},
                        fmt::format("merge-project {} -> {}", label(from), label(into)));
  const wiki::Relocated merged = merge();
  // Only the source is forgotten; the target lives on under its own id.
  if (context.active_projects) context.active_projects->forget_project(from.scope.project);
  around.warn(merged.warning);
  around.finish();
  MergeProjectReport report = report_of(merged);
  report.checkpoint = around.checkpoint();
  report.manifest_warning = around.warning();
  return report;
}

// --- For good --------------------------------------------------------------------------------------------------------

PurgeProjectReport purge_project(const PurgeProjectRequest& request, const Context& context) {
  const Doing doing = read_consent(request.confirm, request.dry_run);
  const projects::Project project = find_exactly(context, request.workspace, request.project, request.project_id);
  PurgeProjectReport report;
  report.label = label(project);
  report.dry_run = request.dry_run;
  // force is not judged here but handed on to the wiki call, in a preview as well.
  const auto purge = [&] {
    return answering_refusals(
        [&] { return wiki::purge_project(context.wiki, project, request.force, context.caller, doing); });
  };
  if (doing == Doing::preview) {
    // Assigns only the Purge base of the report, so label and dry_run keep the values set above.
    static_cast<project_changes::Purge&>(report) = purge().rows;
    return report;
  }
  Reorganization around(context,
                        {.workspace = project.workspace_name, .project = project.name, .op = AdmissionOp::purge_project},
                        "purge-project " + report.label);
  wiki::Purged purged = purge();
  static_cast<project_changes::Purge&>(report) = std::move(purged.rows);
  if (context.active_projects) context.active_projects->forget_project(project.scope.project);
  finish_purge(report, std::move(purged.files), purged.warning, around, request.compact, context);
  return report;
}

// --- Records ---------------------------------------------------------------------------------------------------------

const record::Names& names_of(ConflictPolicy) {
  using enum ConflictPolicy;
  // The parameter has no name because only its type counts: it selects the overload. A new
  // enumerator needs a word here and a case in policy_of, or it will act as block.
  static const record::Names names("ConflictPolicy",
                                   {{block, "block"}, {overwrite, "overwrite"}, {duplicate, "duplicate"}});
  return names;
}

using record::defaulted, record::optional, record::required;

const record::Table& RenameProjectRequest::table() {
  using R = RenameProjectRequest;
  // Built on the first call and shared from then on. optional goes with std::optional members,
  // defaulted with plain ones that have an initial value in the struct. Nothing in the table ties
  // from to project_id; both are handed to find_exactly.
  static const auto table = record::Table::of<R>("RenameProjectRequest", {
      required<&R::workspace>("workspace"),
      optional<&R::from>("from"),
      optional<&R::project_id>("project_id"),
      required<&R::to>("to"),
      defaulted<&R::dry_run>("dry_run").left_out(),
  });
  return table;
}

const record::Table& RenameProjectAnswer::table() {
  using A = RenameProjectAnswer;
  static const auto table = record::Table::of<A>("RenameProjectReport", {
      required<&A::workspace>("workspace"),
      required<&A::from>("from"),
      required<&A::to>("to"),
      required<&A::pages>("pages"),
      optional<&A::checkpoint>("checkpoint").left_out(),
      optional<&A::manifest_warning>("manifest_warning").left_out(),
      defaulted<&A::dry_run>("dry_run").left_out(),
  });
  return table;
}

const record::Table& MoveProjectRequest::table() {
  using R = MoveProjectRequest;
  // The defaults permit the least: no force, no merge, no confirm, and block on conflicting pages.
  static const auto table = record::Table::of<R>("MoveProjectRequest", {
      required<&R::from_workspace>("from_workspace"),
      required<&R::to_workspace>("to_workspace"),
      optional<&R::project>("project").left_out(),
      optional<&R::project_id>("project_id").left_out(),
      defaulted<&R::force>("force"),
      defaulted<&R::allow_lossy_merge>("allow_lossy_merge"),
      defaulted<&R::on_conflict>("on_conflict"),
      defaulted<&R::confirm>("confirm"),
      defaulted<&R::dry_run>("dry_run").left_out(),
  });
  return table;
}

const record::Table& PageMove::table() {
  static const auto table = record::Table::of<PageMove>("PageMove", {
      required<&PageMove::path>("path"),
      required<&PageMove::moved_to>("moved_to"),
  });
  return table;
}

const record::Table& MoveProjectReport::table() {
  using R = MoveProjectReport;
  // move_project leaves pages_skipped, the source counts and the file lists at their initial zero
  // or empty values, in a merge too; as required fields they are still part of the record.
  static const auto table = record::Table::of<R>("ProjectMoveReport", {
      required<&R::from>("from"),
      required<&R::to>("to"),
      required<&R::merged_into_existing>("merged_into_existing"),
      required<&R::moved_via>("moved_via"),
      required<&R::pages_copied>("pages_copied"),
      required<&R::workstreams_moved>("workstreams_moved"),
      required<&R::pages_skipped>("pages_skipped"),
      required<&R::source_purged>("source_purged"),
      required<&R::source_pages_deleted>("source_pages_deleted"),
      required<&R::source_sessions_deleted>("source_sessions_deleted"),
      required<&R::source_observations_deleted>("source_observations_deleted"),
      required<&R::source_handoffs_deleted>("source_handoffs_deleted"),
      required<&R::source_embeddings_deleted>("source_embeddings_deleted"),
      required<&R::files_deleted>("files_deleted"),
      required<&R::files_failed>("files_failed"),
      required<&R::conflicts>("conflicts"),
      defaulted<&R::sessions_moved>("sessions_moved"),
      defaulted<&R::new_readers>("new_readers").left_out(),
      defaulted<&R::former_readers>("former_readers").left_out(),
      optional<&R::pre_checkpoint>("pre_checkpoint").left_out(),
      optional<&R::checkpoint>("checkpoint").left_out(),
      optional<&R::manifest_warning>("manifest_warning").left_out(),
      defaulted<&R::dry_run>("dry_run").left_out(),
  });
  return table;
}

const record::Table& MergeProjectRequest::table() {
  using R = MergeProjectRequest;
  static const auto table = record::Table::of<R>("MergeProjectRequest", {
      required<&R::workspace>("workspace"),
      optional<&R::from>("from").left_out(),
      optional<&R::from_project_id>("from_project_id").left_out(),
      optional<&R::into>("into").left_out(),
      optional<&R::into_project_id>("into_project_id").left_out(),
      defaulted<&R::confirm>("confirm"),
      defaulted<&R::force>("force").left_out(),
  });
  return table;
}

const record::Table& MergeProjectReport::table() {
  using R = MergeProjectReport;
  // page_versions is the join's count for "pages", not the count of latest pages that a move
  // reports as pages_copied.
  static const auto table = record::Table::of<R>("ProjectMergeReport", {
      required<&R::from>("from"),
      required<&R::into>("into"),
      required<&R::from_project_id>("from_project_id"),
      required<&R::into_project_id>("into_project_id"),
      required<&R::dry_run>("dry_run"),
      required<&R::page_versions>("page_versions"),
      required<&R::sessions>("sessions"),
      required<&R::observations>("observations"),
      required<&R::handoffs>("handoffs"),
      required<&R::workstreams>("workstreams"),
      required<&R::page_conflicts>("page_conflicts"),
      defaulted<&R::new_readers>("new_readers").left_out(),
      defaulted<&R::former_readers>("former_readers").left_out(),
      optional<&R::checkpoint>("checkpoint").left_out(),
      optional<&R::manifest_warning>("manifest_warning").left_out(),
  });
  return table;
}

const record::Table& PurgeProjectRequest::table() {
  using R = PurgeProjectRequest;
  static const auto table = record::Table::of<R>("PurgeProjectRequest", {
      required<&R::workspace>("workspace"),
      optional<&R::project>("project").left_out(),
      optional<&R::project_id>("project_id").left_out(),
      defaulted<&R::confirm>("confirm"),
      defaulted<&R::force>("force"),
      defaulted<&R::compact>("compact"),
      defaulted<&R::dry_run>("dry_run"),
  });
  return table;
}

// The fields point into the Purge base, so a report derived from it can use them. The caller's
// fields stay in front of the counts.
std::vector<record::Field> with_purge_counts(std::vector<record::Field> fields) {
  using P = project_changes::Purge;
  const std::vector<record::Field> counts{
      required<&P::pages_deleted>("pages_deleted"),
      required<&P::sessions_deleted>("sessions_deleted"),
      required<&P::observations_deleted>("observations_deleted"),
      required<&P::handoffs_deleted>("handoffs_deleted"),
      required<&P::embeddings_deleted>("embeddings_deleted"),
      required<&P::collateral_observations_deleted>("collateral_observations_deleted"),
      required<&P::collateral_handoffs_denulled>("collateral_handoffs_denulled"),
      required<&P::workstreams_deleted>("workstreams_deleted"),
      required<&P::managed_runs_deleted>("managed_runs_deleted"),
      required<&P::workstream_ids>("workstream_ids"),
  };
  fields.insert(fields.end(), counts.begin(), counts.end());
  return with_purge_fields<P>(std::move(fields));
}

const record::Table& PurgeProjectReport::table() {
  using R = PurgeProjectReport;
  static const auto table = record::Table::of<R>("ProjectPurgeReport", with_purge_counts({
      required<&R::label>("label"),
  }));
  return table;
}

const record::Table& AdoptIdentityRequest::table() {
  using R = AdoptIdentityRequest;
  // Both ids are required because adopt_project_identity has no lookup by name.
  static const auto table = record::Table::of<R>("AdoptProjectIdentityRequest", {
      required<&R::workspace>("workspace"),
      required<&R::project_id>("project_id"),
      required<&R::from_project_id>("from_project_id"),
      optional<&R::archive_name>("archive_name"),
  });
  return table;
}

const record::Table& AdoptIdentityAnswer::table() {
  using A = AdoptIdentityAnswer;
  static const auto table = record::Table::of<A>("AdoptProjectIdentityReport", {
      required<&A::workspace>("workspace"),
      required<&A::project>("project"),
      required<&A::previous>("previous"),
      required<&A::archived>("archived"),
      required<&A::identity>("identity"),
      optional<&A::manifest_warning>("manifest_warning").left_out(),
  });
  return table;
}

}  // namespace orvane::admin
