/*
 * Tells from a page's frontmatter whether a model or an agent wrote it, and whether the model's
 * text is still untouched. The last question builds on the other two and asks the database only
 * for pages without an origin mark.
 */
#include "knowledge/whose_page.h"

#include "core/page_origin.h"
#include "store/pages/evidence.h"

namespace orvane::knowledge {

bool is_by_agent(const pages::Page& page) {
  return json::text_of(page.frontmatter, "consolidated_by") == "agent";
}

bool is_by_model(const pages::Page& page) {
  const json::Value* consolidated = json::find(page.frontmatter, "consolidated");
  return (consolidated && *consolidated == true) ||
         json::find(page.frontmatter, "bootstrapped_at") ||
         json::find(page.frontmatter, "auto_improve_run_id");
}

bool is_by_model_alone(db::Connection& db, const pages::Page& page) {
  if (!is_by_model(page) || is_by_agent(page)) return false;
  // A mark decides alone, whatever the evidence says. Without one, a page with `bootstrapped_at`
  // but no supporting session gives false.
  if (page_origin::is_marked(page.frontmatter))
    return page_origin::is_by_server_alone(page.frontmatter, page.body);
  // Older ones name the session, unless people have changed or approved them.
  return !json::find(page.frontmatter, "auto_improve_run_id") &&
         page_evidence::support(db, page.id, now_micros()).sessions > 0;
}

}  // namespace orvane::knowledge
