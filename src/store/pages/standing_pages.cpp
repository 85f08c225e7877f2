/*
 * Builds and runs one query for the standing pages of a project: those that are pinned and those
 * under _rules/. Expired pages, pages the reader may not see and replaced ones are filtered out
 * before the limit counts.
 */
#include "store/pages/standing_pages.h"

#include <fmt/format.h>

#include "store/pages/conditions.h"

namespace orvane::pages {

// A pinned page under _rules/ is found by both halves and still comes back once. The path is read
// as column 8, so page_columns must yield exactly eight columns before it.
std::vector<StandingPage> standing(db::Connection& db, const Scope& project, const Reader& reader,
                                   std::int64_t limit) {
  // Each half finds its index. Together they would read every page of the project.
  static const std::string statement = fmt::format(
      "SELECT {}, pg.path FROM pages pg WHERE pg.rowid IN ("
      " SELECT rowid FROM pages"
      "   WHERE workspace_id = ?1 AND project_id = ?2 AND is_latest = 1 AND pinned = 1"
      " UNION SELECT rowid FROM pages"
      "   WHERE workspace_id = ?1 AND project_id = ?2 AND is_latest = 1 AND path GLOB '_rules/*')"
      " AND {} AND {} AND NOT {} ORDER BY pg.pinned DESC, pg.path LIMIT ?7",
      page_columns, unexpired("pg", 3), visible("pg", 4), replaced("pg"));
  std::vector<StandingPage> pages;
  for (const db::Row& row : db.query(statement, project.workspace, project.project, now_micros(),
                                     reader.own_slots, reader.sessions.sees_all, reader.sessions.owner,
                                     limit))
    pages.push_back({page_from(row), row.get<std::string>(8)});
  return pages;
}

}  // namespace orvane::pages
