/*
 * Appends events to the audit table and reads them back a page at a time. Writing stores bare ids,
 * and reading joins them to the tables that hold the names, so a renamed project shows its new
 * name on old events too.
 */
#include "store/people/audit_log.h"

namespace orvane::audit {

void record(db::Connection& db, const Entry& entry, Micros now) {
  db.run(
      "INSERT INTO audit_log (at, op, workspace_id, project_id, page_id, author_id, detail)"
      " VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7)",
      now, entry.op, entry.workspace, entry.project, entry.page, entry.author, entry.detail);
}

const record::Table& Event::table() {
  static const auto table = record::Table::of<Event>("AuditEvent", {
      record::required<&Event::id>("id"),
      record::required<&Event::at>("at"),
      record::required<&Event::op>("op"),
      record::optional<&Event::workspace>("workspace"),
      record::optional<&Event::project>("project"),
      record::optional<&Event::page_path>("page_path"),
      record::optional<&Event::author_username>("author_username"),
      record::required<&Event::detail>("detail"),
  });
  return table;
}

std::vector<Event> list(db::Connection& db, const Filter& filter, std::uint64_t limit) {
  std::vector<Event> events;
  // The left joins keep events whose project, page or author has no row any more, but a filter by
  // name drops those, since NULL equals nothing. Ids give the order and the pages: with ids 1 to 9
  // and a limit of 3, the first call returns 9, 8 and 7, and before_id 7 then returns 6, 5 and 4.
  for (const db::Row& row :
       db.query("SELECT a.id, a.at, a.op, w.name, p.name, pg.path, u.username, a.detail"
                " FROM audit_log a"
                " LEFT JOIN workspaces w ON w.id = a.workspace_id"
                " LEFT JOIN projects p ON p.id = a.project_id"
                " LEFT JOIN pages pg ON pg.id = a.page_id"
                " LEFT JOIN users u ON u.id = a.author_id"
                " WHERE (?1 IS NULL OR w.name = ?1) AND (?2 IS NULL OR p.name = ?2)"
                " AND (?3 IS NULL OR a.op = ?3) AND (?4 IS NULL OR a.id < ?4)"
                " ORDER BY a.id DESC LIMIT ?5",
                filter.workspace, filter.project, filter.op, filter.before_id, limit))
    events.push_back({row.get<std::int64_t>(0), row.get<Micros>(1), row.get<std::string>(2),
                      row.get<std::optional<std::string>>(3), row.get<std::optional<std::string>>(4),
                      row.get<std::optional<std::string>>(5), row.get<std::optional<std::string>>(6),
                      row.get<std::string>(7)});
  return events;
}

}  // namespace orvane::audit
