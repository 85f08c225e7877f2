/*
 * Answers two read-only questions, which pages match a text and which changed last, reading with
 * Reader::everything(). Both go the same way: requested_project() settles whether one project or
 * all are meant, results() bounds the limit, the ranker or the store is asked, and what it finds
 * is copied into records for the answer. This code adds workspace and project names just to lists
 * over all projects, where the request does not tell them. The table() methods tie the outside
 * names of the fields to the members.
 */
#include "admin/search.h"

#include <algorithm>

#include "base/text.h"
#include "knowledge/ranked_search.h"
#include "store/pages/listing.h"
#include "store/projects/projects.h"

namespace orvane::admin {
namespace {

// Nothing when the request is about all projects.
std::optional<ResolvedScope> requested_project(const std::optional<std::string>& workspace,
                                               const std::optional<std::string>& project,
                                               const Context& context) {
  // A name made of blanks counts as not given, like a missing one. The views point into the
  // caller's strings, so those must outlive them.
  const std::string_view names[] = {text::trim(workspace ? *workspace : std::string_view()),
                                    text::trim(project ? *project : std::string_view())};
  // Half a name is refused instead of being read as "all projects": workspace "main" with project
  // " " gets a 400.
  if (names[0].empty() != names[1].empty())
    throw Refusal(400, "workspace and project must be provided together");
  if (names[0].empty()) return std::nullopt;
  return find_project(context, names[0], names[1]);
}

// Bounds first and converts afterwards, so a huge unsigned value can't turn negative: 0 becomes 1,
// 25 stays 25, and 5000 becomes 100.
std::int64_t results(std::uint64_t limit) {
  return static_cast<std::int64_t>(std::clamp<std::uint64_t>(limit, 1, 100));
}

}  // namespace

const record::Table& SearchRequest::table() {
  static const auto table = record::Table::of<SearchRequest>(
      "SearchQuery", {
                         record::required<&SearchRequest::q>("q"),
                         record::optional<&SearchRequest::workspace>("workspace"),
                         record::optional<&SearchRequest::project>("project"),
                         record::defaulted<&SearchRequest::limit>("limit").count(),
                     });
  return table;
}

std::vector<SearchHit> search(const SearchRequest& request, const Context& context) {
  const auto scope = requested_project(request.workspace, request.project, context);
  const PageQuery query{.text = request.q, .limit = results(request.limit)};
  std::vector<SearchHit> hits;
  if (scope) {
    // Within one project the ranker is also handed context.meaning and context.reranking; the
    // search over all projects below gets neither.
    const knowledge::Ranker ranker{context.store, context.config, context.meaning, context.reranking};
    for (const PageHit& hit : ranker.search({scope->ids}, query, Reader::everything()).hits)
      hits.push_back(SearchHit::of(hit));
    return hits;
  }
  context.store.read([&](db::Connection& db) {
    for (const PageHit& hit : page_search::everywhere(db, query, Reader::everything(), context.config).hits) {
      SearchHit& shown = hits.emplace_back(SearchHit::of(hit));
      // Neighbouring hits can belong to different projects, so the names are looked up for each
      // hit, over the connection that found it.
      const auto project = projects::require(db, hit.scope);
      shown.workspace = project.workspace_name;
      shown.project = project.name;
    }
  });
  return hits;
}

const record::Table& RecentRequest::table() {
  static const auto table = record::Table::of<RecentRequest>(
      "RecentQuery", {
                         record::optional<&RecentRequest::workspace>("workspace"),
                         record::optional<&RecentRequest::project>("project"),
                         record::defaulted<&RecentRequest::limit>("limit").count(),
                     });
  return table;
}

const record::Table& RecentPage::table() {
  static const auto table = record::Table::of<RecentPage>(
      "RecentPage", {
                        record::optional<&RecentPage::workspace>("workspace").left_out(),
                        record::optional<&RecentPage::project>("project").left_out(),
                        record::required<&RecentPage::path>("path"),
                        record::required<&RecentPage::title>("title"),
                        record::required<&RecentPage::snippet>("snippet"),
                        record::required<&RecentPage::updated_at>("updated_at"),
                    });
  return table;
}

std::vector<RecentPage> recent(const RecentRequest& request, const Context& context) {
  const auto scope = requested_project(request.workspace, request.project, context);
  const std::int64_t limit = results(request.limit);
  const auto previews = context.store.read([&](db::Connection& db) {
    // Both branches give the same kind of preview, so the loop below serves either; only the
    // unscoped one needs the names that the previews carry.
    return scope ? pages::recent(db, scope->ids, Reader::everything(), {}, limit)
                 : pages::recent_anywhere(db, Reader::everything(), {}, limit);
  });
  std::vector<RecentPage> recent;
  for (const pages::Preview& page : previews) {
    RecentPage& shown = recent.emplace_back(RecentPage{.path = page.path,
                                                       .title = page.title,
                                                       .snippet = page.snippet,
                                                       .updated_at = rfc3339(page.updated_at)});
    if (scope) continue;
    shown.workspace = page.workspace;
    shown.project = page.project;
  }
  return recent;
}

}  // namespace orvane::admin
