/*
 * Answers requests for workspaces, projects, their pages and source files, and the graphs of
 * links, and defines the helpers that the other handlers share. Some handlers take the project
 * from the path through project(), others take names from the query through WorkspaceQuery. Either
 * way the names are resolved for the viewer inside the store read, and the listings are limited to
 * the visit's reader.
 */
#include <algorithm>
#include <map>

#include "base/text.h"
#include "store/pages/links.h"
#include "store/pages/listing.h"
#include "store/pages/source_files.h"
#include "store/projects/listing.h"
#include "store/projects/workspaces.h"
#include "web/api/api.h"

namespace orvane::web::api {
namespace {

struct WorkspaceQuery {
  std::string workspace;
  std::string project;

  // Blank counts as not given, and " docs " becomes "docs". The project has no such helper, so
  // handlers trim it themselves.
  std::optional<std::string> named() const {
    const std::string_view name = text::trim(workspace);
    return name.empty() ? std::nullopt : std::optional(std::string(name));
  }
  static const record::Table& table() {
    using Q = WorkspaceQuery;
    static const auto table = record::Table::of<Q>(
        "WorkspaceQuery", {record::defaulted<&Q::workspace>("workspace"), record::defaulted<&Q::project>("project")});
    return table;
  }
};

json::Array entries(const std::vector<pages::Heading>& pages) {
  json::Array entries;
  for (const pages::Heading& page : pages) entries.push_back(entry(page));
  return entries;
}

}  // namespace

json::Object entry(const pages::Heading& page) {
  return {{"path", page.path},
          {"title", page.title},
          {"kind", page.kind},
          {"tier", record::name(page.tier)},
          {"updated_at", rfc3339(page.updated_at)}};
}

// Needs an open connection, so handlers call it within their store read. It takes the names from
// the route's parameters and ignores those in the query.
ResolvedScope project(db::Connection& db, const Visit& visit) {
  return scope::by_names(db, visit.request.parameter("workspace"), visit.request.parameter("project"), visit.viewer,
                         Access::read);
}

// With a most of 200, 0 gives 1 and 5000 gives 200. The upper bound must be at least 1, since
// clamp is undefined for crossed bounds.
std::uint64_t bounded(std::uint64_t limit, std::uint64_t most) { return std::clamp<std::uint64_t>(limit, 1, most); }

json::Value workspaces(const Visit& visit) {
  struct Row {
    std::uint64_t projects = 0, pages = 0;
    std::optional<std::string> updated{};
  };
  // Ordered by name, which is also the order of the answer.
  std::map<std::string, Row> found;
  visit.site.store.read([&](db::Connection& db) {
    // Indexing creates a row of zeros, so an unrestricted viewer also sees workspaces without
    // projects. For others a workspace appears only through a project that the listing returned.
    if (visit.viewer.is_unrestricted)
      for (const workspaces::Workspace& workspace : workspaces::all(db)) found[workspace.name];
    for (const projects::Summary& project : projects::list(db, visit.reader, now_micros())) {
      Row& row = found[project.workspace_name];
      ++row.projects;
      row.pages += project.page_count;
      // An empty optional is less than any value, so a project without a time never displaces one.
      // The times are compared as text, which relies on a format that sorts by time.
      row.updated = std::max(row.updated, project.last_updated);
    }
  });
  json::Array answer;
  for (const auto& [name, row] : found)
    answer.push_back({{"workspace_name", name},
                      {"project_count", row.projects},
                      {"page_count", row.pages},
                      {"last_updated", row.updated ? json::Value(*row.updated) : nullptr}});
  return answer;
}

json::Value projects(const Visit& visit) {
  const auto query = visit.query<WorkspaceQuery>();
  return record::to_json(visit.site.store.read(
      [&](db::Connection& db) { return projects::list(db, visit.reader, now_micros(), query.named()); }));
}

json::Value pages(const Visit& visit) {
  return entries(visit.site.store.read(
      [&](db::Connection& db) { return pages::headings(db, project(db, visit).ids, visit.reader); }));
}

json::Value source_files(const Visit& visit) {
  const auto query = visit.query<WorkspaceQuery>();
  // Both names are checked here because the query's defaults would otherwise let empty ones
  // through to by_names.
  if (!query.named() || text::is_blank(query.project)) throw Refusal(400, "workspace and project are required");
  return record::to_json(visit.site.store.read([&](db::Connection& db) {
    const ResolvedScope scope =
        scope::by_names(db, *query.named(), text::trim(query.project), visit.viewer, Access::read);
    return describing_pages(db, scope.ids, visit.reader);
  }));
}

json::Value graph(const Visit& visit) {
  const auto query = visit.query<WorkspaceQuery>();
  const std::string_view named = text::trim(query.project);
  // True when just one name is given: a workspace with a blank project compares true with true, a
  // project alone false with false. Both or neither go on.
  if (query.named().has_value() == named.empty()) throw Refusal(400, "workspace and project must be provided together");
  json::Array edges;
  for (const auto& [from, to] : visit.site.store.read([&](db::Connection& db) {
         // Stays empty when no names were given, and the links are then asked for without a single
         // project in view.
         std::optional<Uuid> project;
         if (query.named()) project = scope::by_names(db, *query.named(), named, visit.viewer, Access::read).ids.project;
         return links::across_projects(db, visit.reader, project);
       }))
    edges.push_back({{"from_workspace", from.workspace},
                     {"from_project", from.project},
                     {"from_path", from.path},
                     {"to_workspace", to.workspace},
                     {"to_project", to.project},
                     {"to_path", to.path}});
  return {{"edges", std::move(edges)}};
}

json::Value project_graph(const Visit& visit) {
  constexpr std::int64_t most_pages = 120;
  // Filled inside the read but needed after it, for the names in the answer.
  std::optional<ResolvedScope> scope;
  const links::Graph graph = visit.site.store.read([&](db::Connection& db) {
    scope = project(db, visit);
    return links::graph(db, scope->ids, visit.reader, most_pages);
  });
  json::Array edges, nodes;
  for (const auto& [from, to] : graph.edges) edges.push_back({{"from_path", from}, {"to_path", to}});
  for (const links::Graph::Node& page : graph.nodes)
    nodes.push_back({{"path", page.path}, {"title", page.title}, {"degree", page.degree}});
  // Compares the total with the cap, not the nodes returned: 120 pages are complete, 121 are
  // marked as truncated.
  return {{"workspace", scope->workspace},
          {"project", scope->project},
          {"truncated", graph.total > most_pages},
          {"nodes", std::move(nodes)},
          {"edges", std::move(edges)}};
}

}  // namespace orvane::web::api
