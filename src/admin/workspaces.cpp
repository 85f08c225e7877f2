/*
 * Renames, deletes and merges workspaces. All three resolve the source name to an id and refuse
 * the default workspace before they change anything. Deletion purges the workspace with its
 * projects in one call, while a merge hands the projects one at a time to move_project and then
 * has delete_workspace remove the source. A merge is therefore not one transaction: projects moved
 * before a refusal stay moved, and the refusal lists them. Work that follows a stored change, such
 * as refreshing manifests, is reported as a warning when it throws.
 */
#include "admin/workspaces.h"

#include <fmt/format.h>

#include "base/error.h"
#include "base/log.h"
#include "core/active_projects.h"
#include "core/project_names.h"
#include "store/projects/workspaces.h"

namespace orvane::admin {
namespace {

constexpr log::Target log_admin{"orvane_mcp::admin"};

// Throws instead of returning nothing, so callers go on with an id that was found.
Uuid find_workspace(const Context& context, const std::string& name) {
  const auto found = context.store.read([&](db::Connection& db) { return workspaces::find(db, name); });
  if (!found) throw Refusal(404, fmt::format("workspace '{}' not found", name));
  return *found;
}

// What everybody shares, and people's own profiles, are looked for in the workspace of this name.
void refuse_default(const std::string& workspace) {
  if (workspace == project_names::default_workspace)
    throw Refusal(422, "the workspace 'default' holds what all projects share; it keeps its name and stays");
}

std::vector<projects::Project> projects_in(const Context& context, const Uuid& workspace) {
  return context.store.read([&](db::Connection& db) {
    std::vector<projects::Project> all = projects::all(db);
    // Filters in memory what projects::all gives. erase_if keeps the order of the rest, and that
    // is the order in which a merge moves them.
    std::erase_if(all, [&](const projects::Project& project) { return project.scope.workspace != workspace; });
    return all;
  });
}

}  // namespace

RenameWorkspaceAnswer rename_workspace(const RenameWorkspaceRequest& request, const Context& context) {
  const Uuid workspace = find_workspace(context, request.from);
  refuse_default(request.from);
  answering_refusals([&] {
    context.store.write("rename_workspace",
                        [&](db::Connection& db) { workspaces::rename(db, workspace, request.to); });
  });
  RenameWorkspaceAnswer answer{.from = request.from, .to = request.to};
  // The new name is already stored at this point. An exception here becomes a warning, since an
  // error would make the caller think that the rename had failed.
  try {
    answer.manifests_refreshed = context.wiki.refresh_scope_manifests();
  } catch (const std::exception& error) {
    answer.manifest_warning = describe(error);
  }
  // Taken after the refresh, so that manifests it rewrote are on disk by then, and also when the
  // refresh threw.
  answer.checkpoint =
      context.wiki.history().checkpoint(fmt::format("rename-workspace {} -> {}", request.from, request.to));
  return answer;
}

DeleteWorkspaceReport delete_workspace(const DeleteWorkspaceRequest& request, const Context& context) {
  const Uuid workspace = find_workspace(context, request.workspace);
  refuse_default(request.workspace);
  const std::vector<projects::Project> projects = projects_in(context, workspace);
  // Comes before the dry run is considered, so a preview needs `force` as well: with two projects
  // and no force, both kinds of request get 409 and the count 2.
  if (!projects.empty() && !request.force)
    throw Refusal(409, fmt::format("workspace still has {} project(s); pass force to delete anyway", projects.size()));
  DeleteWorkspaceReport report;
  report.workspace = request.workspace;
  report.projects_deleted = projects.size();
  report.dry_run = request.dry_run;
  // Preview and real purge share this call and differ only in `doing`, so both concern the same
  // workspace and the same list of projects.
  const auto purge = [&](wiki::Doing doing) {
    return answering_refusals(
        [&] { return wiki::purge_workspace(context.wiki, workspace, projects, context.caller, doing); });
  };
  if (request.dry_run) {
    // The cast assigns just the inherited part of the report; the workspace, the number of
    // projects and `dry_run` set above remain. A preview returns here, before the Reorganization
    // begins.
    static_cast<project_changes::Purge&>(report) = purge(wiki::Doing::preview).rows;
    return report;
  }
  // Must exist before the purge starts and is still needed by finish_purge, so it lives to the end
  // of the function.
  Reorganization around(context, {.workspace = request.workspace, .op = AdmissionOp::purge_workspace},
                        "delete-workspace " + request.workspace);
  wiki::Purged purged = purge(wiki::Doing::really);
  static_cast<project_changes::Purge&>(report) = std::move(purged.rows);
  // Only after the purge has succeeded: if that throws, the workspace's active projects are still
  // remembered.
  if (context.active_projects) context.active_projects->forget_workspace(workspace);
  // `rows` was moved out above and `files` is moved here; `warning` is a separate member, so
  // reading it in the same call is unaffected.
  finish_purge(report, std::move(purged.files), purged.warning, around, request.compact, context);
  return report;
}

MergeWorkspaceReport merge_workspace(const MergeWorkspaceRequest& request, const Context& context) {
  read_consent(request.confirm, request.dry_run);
  // Compared before the lookup, so two equal names get 422 even when no such workspace exists.
  if (request.from == request.to) throw Refusal(422, "from and to are identical; nothing to merge");
  const Uuid workspace = find_workspace(context, request.from);
  refuse_default(request.from);
  const std::vector<projects::Project> projects = projects_in(context, workspace);
  // A pass of its own, ahead of the first move. Were it part of the loop below, a reserved project
  // in third place would stop the merge with two projects already moved.
  for (const projects::Project& project : projects) refuse_to_move_reserved(project);
  MergeWorkspaceReport report{.from = request.from, .to = request.to, .dry_run = request.dry_run};
  for (const projects::Project& project : projects) {
    try {
      // The project goes by its id, the workspaces by name. Lossy merging is allowed whatever the
      // request says, while `force`, `confirm`, `dry_run` and the choice for conflicts are passed
      // on.
      report.projects_merged.push_back(move_project({.from_workspace = request.from,
                                                     .to_workspace = request.to,
                                                     .project_id = project.scope.project.text(),
                                                     .force = request.force,
                                                     .allow_lossy_merge = true,
                                                     .on_conflict = request.on_conflict,
                                                     .confirm = request.confirm,
                                                     .dry_run = request.dry_run},
                                                    context));
    } catch (const Refusal& refusal) {
      // Keeps the status of the inner refusal and wraps its "error" as the reason, or null if it
      // has none. If the second of three projects is refused, `projects_merged` holds one report
      // and the third is not tried. Exceptions of other types pass through unchanged.
      const json::Value* reason = json::find(refusal.answer(), "error");
      throw Refusal(refusal.status(),
                    fmt::format("merge stopped at project '{}' in workspace '{}'", project.name, request.from),
                    {{"failed_project", project.name},
                     {"reason", reason ? *reason : json::Value()},
                     {"projects_merged", record::to_json(report.projects_merged)},
                     {"source_workspace_deleted", false}});
    }
  }
  // Has to stand before the deletion, because the request made there does not carry `dry_run` on.
  if (request.dry_run) return report;
  try {
    // The merge's `force` is not handed on, and delete_workspace looks for projects anew instead
    // of relying on the list above.
    delete_workspace({.workspace = request.from}, context);
    // Set only when the deletion has returned. If it throws, the projects have still arrived, so
    // the merge answers with its report and the failure goes to the log.
    report.source_workspace_deleted = true;
  } catch (const std::exception& error) {
    log_admin.warn(fmt::format("merge-workspace: source drained but shell delete failed: {}", describe(error)),
                   {{"workspace", request.from}});
  }
  return report;
}

// --- Records ---------------------------------------------------------------------------------------------------------

using record::defaulted, record::optional, record::required;

const record::Table& RenameWorkspaceRequest::table() {
  using R = RenameWorkspaceRequest;
  static const auto table = record::Table::of<R>("RenameWorkspaceRequest", {
      required<&R::from>("from"),
      required<&R::to>("to"),
  });
  return table;
}

const record::Table& RenameWorkspaceAnswer::table() {
  using A = RenameWorkspaceAnswer;
  static const auto table = record::Table::of<A>("RenameWorkspaceReport", {
      required<&A::from>("from"),
      required<&A::to>("to"),
      optional<&A::checkpoint>("checkpoint").left_out(),
      required<&A::manifests_refreshed>("manifests_refreshed"),
      optional<&A::manifest_warning>("manifest_warning").left_out(),
  });
  return table;
}

const record::Table& DeleteWorkspaceRequest::table() {
  using R = DeleteWorkspaceRequest;
  // Only the name is required. merge_workspace likewise fills in nothing else and counts on the
  // defaults of the other fields.
  static const auto table = record::Table::of<R>("DeleteWorkspaceRequest", {
      required<&R::workspace>("workspace"),
      defaulted<&R::force>("force"),
      defaulted<&R::compact>("compact"),
      defaulted<&R::dry_run>("dry_run"),
  });
  return table;
}

const record::Table& DeleteWorkspaceReport::table() {
  using R = DeleteWorkspaceReport;
  static const auto table = record::Table::of<R>("DeleteWorkspaceReport", with_purge_counts({
      required<&R::workspace>("workspace"),
      required<&R::projects_deleted>("projects_deleted"),
  }));
  return table;
}

const record::Table& MergeWorkspaceRequest::table() {
  using R = MergeWorkspaceRequest;
  // `confirm` and `dry_run` may both be absent as far as this table goes; it is read_consent, at
  // the start of merge_workspace, that judges the two together.
  static const auto table = record::Table::of<R>("MergeWorkspaceRequest", {
      required<&R::from>("from"),
      required<&R::to>("to"),
      defaulted<&R::confirm>("confirm"),
      defaulted<&R::force>("force"),
      defaulted<&R::on_conflict>("on_conflict"),
      defaulted<&R::dry_run>("dry_run").left_out(),
  });
  return table;
}

const record::Table& MergeWorkspaceReport::table() {
  using R = MergeWorkspaceReport;
  static const auto table = record::Table::of<R>("WorkspaceMergeReport", {
      required<&R::from>("from"),
      required<&R::to>("to"),
      required<&R::projects_merged>("projects_merged"),
      required<&R::source_workspace_deleted>("source_workspace_deleted"),
      defaulted<&R::dry_run>("dry_run").left_out(),
  });
  return table;
}

}  // namespace orvane::admin
