/*
 * Embeds the pages of one project or of many, and answers with counts and the model used. It first
 * makes sure that an embedder is there, then turns the request into a list of project ids, and
 * passes that list with the reembed and dry_run flags to the embedder.
 */
#include "admin/embed.h"

#include "knowledge/meaning.h"
#include "store/projects/projects.h"
#include "store/projects/workspaces.h"

namespace orvane::admin {
namespace {

// Without all_projects the list holds just the project named. With it, the project name is ignored
// and the workspace name acts as a filter.
std::vector<Uuid> projects_of(const EmbedRequest& request, const Context& context) {
  if (!request.all_projects)
    return {find_project(context, request.workspace, request.project).ids.project};
  return context.store.read([&](db::Connection& db) {
    std::vector<Uuid> projects;
    const auto workspace = workspaces::find(db, request.workspace);
    // An unknown workspace gives an empty list, so a mistyped name doesn't widen the work to all
    // projects. Only an empty name that finds no workspace lifts the filter.
    if (!workspace && !request.workspace.empty()) return projects;
    for (const projects::Project& project : projects::all(db))
      if (!workspace || project.scope.workspace == *workspace) projects.push_back(project.scope.project);
    return projects;
  });
}

}  // namespace

const record::Table& EmbedRequest::table() {
  using R = EmbedRequest;
  static const auto table =
      record::Table::of<R>("EmbedRequest", {
                                               record::defaulted<&R::workspace>("workspace"),
                                               record::defaulted<&R::project>("project"),
                                               record::defaulted<&R::reembed>("reembed"),
                                               record::defaulted<&R::dry_run>("dry_run"),
                                               record::defaulted<&R::all_projects>("all_projects"),
                                           });
  return table;
}

const record::Table& EmbedAnswer::table() {
  using A = EmbedAnswer;
  static const auto table =
      record::Table::of<A>("EmbedAnswer", {
                                              record::required<&A::embedded>("embedded"),
                                              record::required<&A::skipped>("skipped"),
                                              record::required<&A::failed>("failed"),
                                              record::required<&A::would_embed>("would_embed"),
                                              record::required<&A::provider>("provider"),
                                              record::required<&A::model>("model"),
                                              record::required<&A::dim>("dim"),
                                          });
  return table;
}

EmbedAnswer embed(const EmbedRequest& request, const Context& context) {
  // Absent in two cases: no embedder is set up at all, or there is one without a usable space,
  // which then gives its own reason. The check also covers the uses of context.meaning and space
  // further down.
  const auto space = context.meaning ? context.meaning->space() : std::nullopt;
  if (!space)
    throw Refusal(503, context.meaning ? context.meaning->why_absent()
                                       : "embedder not configured on server");
  const auto projects = projects_of(request, context);
  // A dry run takes the same path, so it too needs a configured embedder.
  const Meaning::Counts counts = context.meaning->embed(projects, request.reembed, request.dry_run);
  // Filled in by position, so the order must match the fields of EmbedAnswer; two counts swapped
  // here would still compile.
  return {counts.embedded, counts.skipped, counts.failed,   counts.would_embed,
          space->provider, space->model,   space->dimension};
}

}  // namespace orvane::admin
