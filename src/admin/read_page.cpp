/*
 * Answers with one page, which the request names by path or lets a search find. Faults in the
 * request are refused before anything is looked up; then the project is resolved, found_path
 * settles the path if only a query came, and the wiki reads the page. Recall is told what was
 * shown, and the answer says whether the text came from the store or which file holds it.
 */
#include "admin/read_page.h"

#include "core/page_path.h"
#include "knowledge/ranked_search.h"
#include "knowledge/recall_notes.h"
#include "store/pages/pages.h"
#include "wiki/files.h"
#include "wiki/page_reading.h"

namespace orvane::admin {
namespace {

// Tries the query as a literal path first and ranks pages only if no latest page has that path.
// Otherwise a pasted path would be searched for as words and could lead to a different page.
std::string found_path(const Scope& project, const std::string& query, const Context& context) {
  // People also type the paths that lists show.
  if (context.store.read([&](db::Connection& db) { return pages::latest_id(db, project, query); }))
    return query;
  const knowledge::Ranker ranker{context.store, context.config, context.meaning, context.reranking};
  // One hit is enough, as only the first path is used; the check for an empty result must stay
  // ahead of front().
  const PageResults found = ranker.search({project}, {.text = query, .limit = 1}, Reader::everything());
  if (found.hits.empty()) throw Refusal(404, "no pages found for query " + query);
  return found.hits.front().path;
}

}  // namespace

const record::Table& PageRequest::table() {
  static const auto table = record::Table::of<PageRequest>(
      "ReadPageRequest", {
                             record::required<&PageRequest::workspace>("workspace"),
                             record::required<&PageRequest::project>("project"),
                             record::optional<&PageRequest::path>("path"),
                             record::optional<&PageRequest::q>("q"),
                         });
  return table;
}

const record::Table& PageAnswer::table() {
  static const auto table = record::Table::of<PageAnswer>(
      "ReadPageResponse", {
                              record::required<&PageAnswer::path>("path"),
                              record::required<&PageAnswer::workspace>("workspace"),
                              record::required<&PageAnswer::project>("project"),
                              record::optional<&PageAnswer::title>("title"),
                              record::required<&PageAnswer::body>("body"),
                              record::required<&PageAnswer::frontmatter>("frontmatter"),
                              record::optional<&PageAnswer::served_from>("served_from").left_out(),
                              record::defaulted<&PageAnswer::expired>("expired").left_out(),
                              record::optional<&PageAnswer::file>("file").left_out(),
                          });
  return table;
}

PageAnswer read_page(const PageRequest& query, const Context& context) {
  // A path takes precedence: when both are given, q is never looked at.
  if (const auto fault = query.path ? page_path::form_fault(*query.path) : std::nullopt)
    throw Refusal(400, "invalid path: " + *fault);
  if (!query.path && !query.q) throw Refusal(400, "provide `path` or `q`");
  const ResolvedScope scope = find_project(context, query.workspace, query.project);
  const std::string path = query.path ? *query.path : found_path(scope.ids, *query.q, context);
  auto page = wiki::read_page(context.wiki, find_page(context, scope.ids, path));
  if (!page) throw Refusal(404, "page " + path + " not found");
  if (context.recall && page->version)
    context.recall->shown({*page->version}, {.actor = context.caller.actor.identity_key().value_or("")});

  PageAnswer answer{.path = path,
                    .workspace = scope.workspace,
                    .project = scope.project,
                    .body = std::move(page->body),
                    .expired = page->is_expired};
  // Only a title that is a string counts; for `title: 2024` read as a number the answer has none.
  // This must run before the frontmatter is moved away below, since `title` points into it.
  if (const json::Value* title = json::find(page->frontmatter, "title");
      title && title->is_string())
    answer.title = title->get_string();
  answer.frontmatter = std::move(page->frontmatter);
  // The answer has either served_from or file, never both: a page that came from the store has no
  // file to point to.
  if (page->is_from_store)
    answer.served_from = "db-fallback";
  else
    answer.file = context.config.data_dir / "wiki" /
                  wiki::page_file(scope.ids.workspace, scope.ids.project, path);
  return answer;
}

}  // namespace orvane::admin
