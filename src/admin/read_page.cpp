#include "admin/read_page.h"

#include "core/page_path.h"
#include "wiki/page_reading.h"

namespace orvane::admin {

const record::Table& PageQuery::table() {
  static const auto table = record::Table::of<PageQuery>("ReadPageQuery", {
      record::required<&PageQuery::workspace>("workspace"),
      record::required<&PageQuery::project>("project"),
      record::optional<&PageQuery::path>("path"),
  });
  return table;
}

const record::Table& PageAnswer::table() {
  static const auto table = record::Table::of<PageAnswer>("ReadPageResponse", {
      record::required<&PageAnswer::path>("path"),
      record::required<&PageAnswer::workspace>("workspace"),
      record::required<&PageAnswer::project>("project"),
      record::optional<&PageAnswer::title>("title"),
      record::required<&PageAnswer::body>("body"),
      record::required<&PageAnswer::frontmatter>("frontmatter"),
      record::optional<&PageAnswer::served_from>("served_from").left_out(),
      record::defaulted<&PageAnswer::expired>("expired").left_out(),
  });
  return table;
}

PageAnswer read_page(const PageQuery& query, const Context& context) {
  if (!query.path) throw Refusal(400, "provide `path`");
  if (const auto fault = page_path::form_fault(*query.path))
    throw Refusal(400, "invalid path: " + *fault);
  const ResolvedScope scope = find_project(context, query.workspace, query.project);
  auto page = wiki::read_page(context.wiki, {scope.ids, *query.path});
  if (!page) throw Refusal(404, "page " + *query.path + " not found");

  PageAnswer answer{.path = *query.path,
                    .workspace = query.workspace,
                    .project = query.project,
                    .body = std::move(page->body),
                    .expired = page->is_expired};
  if (const json::Value* title = json::find(page->frontmatter, "title"); title && title->is_string())
    answer.title = title->get_string();
  answer.frontmatter = std::move(page->frontmatter);
  if (page->is_from_store) answer.served_from = "db-fallback";
  return answer;
}

}  // namespace orvane::admin
