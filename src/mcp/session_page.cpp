/*
 * Holds the steps around writing a page that draws on a recorded session. Before the write, the
 * cited session is looked up and checked, the frontmatter marked and the title made unique; after
 * it, the session's consolidation job is settled. A failed check throws and stops the write,
 * whereas a failure to settle is merely logged.
 */
#include "mcp/session_page.h"

#include <fmt/format.h>

#include "base/error.h"
#include "base/log.h"
#include "core/excerpt.h"
#include "core/page_path.h"
#include "knowledge/sessions/compiled_page.h"
#include "store/sessions/consolidation_queue.h"
#include "store/sessions/listing.h"

namespace orvane::mcp {

constexpr log::Target log_server{"orvane_mcp::server"};

sessions::Session cited_session(const Uuid& id, const PageProject& project, std::string_view path,
                                const ToolContext& context) {
  return context.store.read([&](db::Connection& db) {
    auto session = sessions::find(db, id);
    // Unknown, invisible and foreign sessions get the same message, so it doesn't reveal that a
    // hidden one exists. The null test must come first, as the next one dereferences the session.
    if (!session || !is_visible(session->owner, context.reader().sessions) ||
        sessions::main_project(db, id) != project.scope.ids) {
      throw Error(Error::invalid_params,
                  fmt::format("session {} is not a session of the project this page is written to",
                              id.text()));
    }
    // A page that doesn't exist yet passes, and so does a pinned one under the slots prefix.
    const auto present = pages::latest(db, project.scope.ids, path);
    if (present && present->pinned && !path.starts_with(page_path::slots)) {
      throw Error(
          Error::invalid_request,
          fmt::format("page '{}' is pinned; a write that cites a session does not overwrite "
                      "a pinned page",
                      path));
    }
    return *std::move(session);
  });
}

// The frontmatter must already be an object. Its other members stay; these four are overwritten if
// the writer gave them.
void stamp(json::Value& frontmatter, const sessions::Session& session) {
  json::Object& members = frontmatter.as_object();
  members["session_id"] = session.id.text();
  members["agent"] = record::name(session.agent);
  members["consolidated"] = true;
  members["consolidated_by"] = "agent";
}

// make_title_unique() gets title and body by reference and may change both, so a heading can
// follow its title. The title is stored in the page only if it changed; otherwise one derived from
// frontmatter, body or path stays derived.
void entitle(PageWrite& page, const sessions::Session& session, const ToolContext& context) {
  const std::string given =
      page.title ? *page.title : page_title(page.frontmatter, page.body, page.path);
  std::string title = given;
  context.store.read(
      [&](db::Connection& db) { knowledge::make_title_unique(db, session, title, page.body); });
  if (title != given) page.title = std::move(title);
}

// The page is already written by now, so an error here must not reach the writer as a failed
// write.
void settle_consolidation(const sessions::Session& session, const ToolContext& context) {
  try {
    context.store.write("reconcile_session_consolidation", [&](db::Connection& db) {
      consolidation_queue::settle(db, session.id, now_micros());
    });
  } catch (const std::exception& error) {
    log_server.warn(
        "failed to reconcile session consolidation job after a manual session-page write",
        {{"session_id", session.id.text()}, {"error", describe(error)}});
  }
}

}  // namespace orvane::mcp
