/*
 * Looks up each page by id and collects its scope, title, time and the page it supersedes. The
 * path then tells whether the page is about a session, whose start replaces the time of writing.
 * Ids without a page get no entry in the map.
 */
#include "store/search/answer_evidence.h"

#include "core/page_path.h"

namespace orvane {

std::map<Uuid, AnswerEvidence> answer_evidence(db::Connection& db, std::span<const Uuid> pages) {
  std::map<Uuid, AnswerEvidence> evidence;
  for (const Uuid& id : pages)
    for (const db::Row& page :
         db.query("SELECT workspace_id, project_id, title, updated_at, supersedes, path FROM pages"
                  " WHERE id = ?1",
                  id)) {
      AnswerEvidence& known =
          evidence[id] = {{page.get<Uuid>(0), page.get<Uuid>(1)},
                          page.get<std::string>(2),
                          page.get<Micros>(3),
                          page.get<std::optional<Uuid>>(4)};
      const auto session = page_path::session_of(page.get<std::string>(5));
      if (!session) continue;
      // If the session has no row, the loop does not run and the page's own time stands.
      for (const db::Row& row : db.query("SELECT started_at FROM sessions WHERE id = ?1", *session))
        known.time = row.get<Micros>(0);
    }
  return evidence;
}

}  // namespace orvane
