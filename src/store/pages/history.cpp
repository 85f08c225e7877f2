/*
 * Reads the versions of a path, as a list in pieces or one in full. Both go through
 * unexpired_page, so an expired version is left out, and all are once the latest has expired. The
 * link to the version before passes the same test, so no id is given out that version() would then
 * refuse.
 */
#include "store/pages/history.h"

#include <fmt/format.h>

#include "store/pages/conditions.h"

namespace orvane::pages {
namespace {

// The version before this one, as long as it may be shown.
std::string superseded_version(int now) {
  return fmt::format(
      "(SELECT earlier.id FROM pages earlier WHERE earlier.id = pg.supersedes AND {})",
      unexpired_page("earlier", now));
}

}  // namespace

History history(db::Connection& db, const Scope& scope, std::string_view path, std::int64_t limit,
                std::int64_t offset) {
  // The total has the same condition as the list but no limit, so a caller can tell how many
  // pieces there are.
  static const std::string count = fmt::format(
      "SELECT COUNT(*) FROM pages pg"
      " WHERE pg.workspace_id = ?1 AND pg.project_id = ?2 AND pg.path = ?3 AND {}",
      unexpired_page("pg", 4));
  // Versions written in the same microsecond are ordered by rowid, which keeps the pieces from
  // overlapping. The columns of the author come last, from 7 on, where author_from reads them.
  static const std::string list = fmt::format(
      "SELECT pg.id, {}, pg.is_latest, pg.title, pg.tier, pg.created_at, length(pg.body), {}"
      " FROM pages pg LEFT JOIN users u ON u.id = pg.author_id"
      " WHERE pg.workspace_id = ?1 AND pg.project_id = ?2 AND pg.path = ?3 AND {}"
      " ORDER BY pg.created_at DESC, pg.rowid DESC LIMIT ?5 OFFSET ?6",
      superseded_version(4), author_columns, unexpired_page("pg", 4));

  // One time serves both statements; otherwise a version could expire between the count and the
  // list.
  const Micros now = now_micros();
  History history{{}, db.value<std::int64_t>(count, scope.workspace, scope.project, path, now)};
  for (const db::Row& row :
       db.query(list, scope.workspace, scope.project, path, now, limit, offset)) {
    history.versions.push_back({
        .id = row.get<Uuid>(0),
        .supersedes = row.get<std::optional<Uuid>>(1),
        .is_latest = row.get<bool>(2),
        .title = row.get<std::string>(3),
        .tier = record::parse<Tier>(row.get<std::string_view>(4)),
        .created_at = row.get<Micros>(5),
        .body_chars = row.get<std::int64_t>(6),
        .author = author_from(row, 7),
    });
  }
  return history;
}

std::optional<FullVersion> version(db::Connection& db, const Scope& scope, std::string_view path,
                                   const Uuid& id) {
  // The path and the project are asked for along with the id, so an id from elsewhere finds
  // nothing.
  static const std::string statement = fmt::format(
      "SELECT {}, pg.created_at, {} FROM pages pg"
      " WHERE pg.id = ?1 AND pg.workspace_id = ?2 AND pg.project_id = ?3 AND pg.path = ?4 AND {}",
      page_columns, superseded_version(5), unexpired_page("pg", 5));
  db::Rows rows = db.query(statement, id, scope.workspace, scope.project, path, now_micros());
  if (!rows.next()) return std::nullopt;
  // page_columns takes up columns 0 to 7, so one more column there would shift these two numbers.
  return FullVersion{page_from(rows.row()), rows.row().get<Micros>(8),
                     rows.row().get<std::optional<Uuid>>(9)};
}

}  // namespace orvane::pages
