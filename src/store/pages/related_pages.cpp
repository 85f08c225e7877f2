/*
 * Walks the links around a page breadth first, one hop at a time, with one query per page and
 * direction. What a hop newly finds is the starting set of the next, so the result is ordered by
 * distance. Expired pages and pages closed to the reader are filtered in the query, and so nothing
 * behind them is reached through them.
 */
#include "store/pages/related_pages.h"

#include <fmt/format.h>
#include <unordered_set>

#include "store/access.h"
#include "store/pages/conditions.h"
#include "store/pages/pages.h"

namespace orvane {
namespace {

constexpr std::size_t most_pages = 50;

// The placeholders must match the arguments below: ?1 is the page, ?2 the time, ?3 and ?4 the
// viewer, and ?5 to ?7 the rest of the reader.
std::string linked(std::string_view this_end, std::string_view other_end) {
  return fmt::format(
      "SELECT DISTINCT pg.id, pg.path, pg.title, pg.kind, w.name AS workspace, p.name AS project"
      " FROM links l JOIN pages pg ON pg.id = l.{} JOIN projects p ON p.id = pg.project_id"
      " JOIN workspaces w ON w.id = pg.workspace_id WHERE l.{} = ?1 AND {} AND {} AND {}"
      " ORDER BY workspace, project, pg.path",
      other_end, this_end, pages::live("pg", 2),
      access::readable("pg.project_id", 3), pages::visible("pg", 5));
}

}  // namespace

std::vector<RelatedPage> related_pages(db::Connection& db, const Scope& scope,
                                       std::string_view path, const Reader& reader, int depth) {
  static const std::string links = linked("from_page_id", "to_page_id");
  static const std::string backlinks = linked("to_page_id", "from_page_id");
  std::vector<RelatedPage> related;
  const auto start = pages::latest_id(db, scope, path);
  if (!start) return related;

  const Micros now = now_micros();
  std::unordered_set<Uuid> seen = {*start};
  std::vector<Uuid> reached = {*start};
  for (int hop = 1; hop <= depth && !reached.empty(); ++hop) {
    std::vector<Uuid> next;
    for (const Uuid& page : reached) {
      for (const auto& [statement, direction] :
           {std::pair(&links, "link"), {&backlinks, "backlink"}}) {
        for (const db::Row& row :
             db.query(*statement, page, now, reader.viewer.is_unrestricted, reader.viewer.person(),
                      reader.own_slots, reader.sessions.sees_all, reader.sessions.owner)) {
          const auto id = row.get<Uuid>(0);
          // The start is in the set too, so circles end. A page linked both ways counts once, as a
          // link, because links are queried first.
          if (!seen.insert(id).second) continue;
          related.push_back({id, row.get<std::string>(1), row.get<std::string>(2),
                             row.get<std::string>(3), row.get<std::string>(4),
                             row.get<std::string>(5), hop, direction});
          if (related.size() == most_pages) return related;
          next.push_back(id);
        }
      }
    }
    reached = std::move(next);
  }
  return related;
}

}  // namespace orvane
