/*
 * Reads pages from the database as headings, previews, full details and the figures that upkeep
 * needs. Many statements are put together from shared SQL fragments such as live, visible and
 * access::readable, which are told the number of their first parameter; the arguments of each
 * query must follow that numbering. Rows are read by column position, so a column list and the
 * function that reads it have to change together. Statements held in static variables are built at
 * the first call and contain only placeholders, while time, scope and reader are bound anew at
 * each call.
 */
#include "store/pages/listing.h"

#include <array>
#include <fmt/format.h>
#include <limits>

#include "base/text.h"
#include "core/page_path.h"
#include "core/page_snippet.h"
#include "core/title_key.h"
#include "store/clock.h"

namespace orvane::pages {
namespace {

// Pages with the names of their project `p` and workspace `w`.
constexpr std::string_view pages_and_projects =
    "pages pg JOIN projects p ON p.id = pg.project_id JOIN workspaces w ON w.id = pg.workspace_id";

// Fills columns 0 to 5, which heading() reads. Statements that add columns start theirs at 6, so
// one more here shifts the positions in preview() and read_detail() too.
constexpr std::string_view heading_columns =
    "pg.id, pg.path, pg.title, pg.kind, pg.tier, pg.updated_at";

Heading heading(const db::Row& row) {
  return {row.get<Uuid>(0),
          row.get<std::string>(1),
          row.get<std::string>(2),
          row.get<std::string>(3),
          record::parse<Tier>(row.get<std::string_view>(4)),
          row.get<Micros>(5)};
}

// Keeps the order of the statement, so sorting is left to each query.
std::vector<Heading> read_headings(db::Rows rows) {
  std::vector<Heading> headings;
  for (const db::Row& row : rows) headings.push_back(heading(row));
  return headings;
}

// Expects the columns that recent_where() selects after the heading: 6 the snippet's source, 7 the
// trust class, 8 the workspace and 9 the project. The heading is read first because the snippet is
// made with the title at hand.
Preview preview(const db::Row& row) {
  Preview page{heading(row)};
  page.snippet = page_snippet(row.get<std::string_view>(6), page.title);
  page.trust = record::parse<TrustClass>(row.get<std::string_view>(7));
  page.workspace = row.get<std::string>(8);
  page.project = row.get<std::string>(9);
  return page;
}

// Statements for what somebody changed, and for what was only shortened: the index in use has both
// in one order.
using RecentPages = std::array<std::string, 2>;

// `condition` tells where to look, from parameter 10 on.
std::string recent_where(std::string_view condition, std::string_view change) {
  // Parameter 1 is the present time, 2 to 5 are the filter, 6 to 8 the reader and 9 the limit,
  // which leaves 10 and up to the condition. Pages changed at the same moment are ordered by path,
  // so that a limit cuts them at the same place each time.
  return fmt::format(
      "SELECT {}, {}, pg.trust_class, w.name, p.name FROM {}"
      " WHERE {} AND {} AND {} AND {} AND {} ORDER BY pg.updated_at DESC, pg.path LIMIT ?9",
      heading_columns, snippet_source("pg"), pages_and_projects, live("pg", 1), change,
      matches("pg", 2), visible("pg", 6), condition);
}

// The two statements exclude each other by compacted_at, so no page can come from both. The second
// also leaves out pages that were merged away.
RecentPages recent_where(std::string_view condition) {
  return {recent_where(condition, "pg.compacted_at IS NULL"),
          recent_where(condition, "pg.compacted_at IS NOT NULL AND NOT " + merged_away("pg"))};
}

// Fills the list from the first statement and takes only the rest from the second: with a limit of
// 10 and 7 pages found, the second is asked for 3. Each part has the newest first, but the whole
// does not: a shortened page comes after all the others, even if its time is later.
template <class... Where>
std::vector<Preview> read_recent(db::Connection& db, const RecentPages& statements,
                                 const Reader& reader, const Filter& filter, std::int64_t limit,
                                 const Where&... where) {
  std::vector<Preview> pages;
  for (const std::string& statement : statements) {
    const std::int64_t wanted = limit - static_cast<std::int64_t>(pages.size());
    // Saves the second query once the list is full. It also keeps a negative number from SQLite,
    // which would take it as no limit at all.
    if (wanted <= 0) break;
    // Both statements are given the same arguments in the order of their numbers; `where` follows
    // as 10 and up.
    for (const db::Row& row : db.query(statement, now_micros(), filter.kind, filter.tier,
                                       filter.path_prefix, filter.tag, reader.own_slots,
                                       reader.sessions.sees_all, reader.sessions.owner, wanted, where...))
      pages.push_back(preview(row));
  }
  return pages;
}

// The creation time is the earliest among all versions at the same path: with versions made at 10,
// 20 and 30, the latest shows 10. Left joins keep a page that supersedes nothing or has no known
// author. Expiry is not checked, so an expired page is still found. The condition numbers its
// parameters from 1.
std::string details_where(const std::string& condition) {
  return fmt::format(
      "SELECT {}, pg.workspace_id, pg.project_id, w.name, p.name, pg.pinned, ("
      "  SELECT MIN(first.created_at) FROM pages first WHERE first.workspace_id = pg.workspace_id"
      "  AND first.project_id = pg.project_id AND first.path = pg.path),"
      " earlier.path, pg.expires_at, {} FROM {}"
      " LEFT JOIN pages earlier ON earlier.id = pg.supersedes"
      " LEFT JOIN users u ON u.id = pg.author_id WHERE pg.is_latest = 1 AND {}",
      heading_columns, author_columns, pages_and_projects, condition);
}

// Takes the first row only. Without one the answer is empty, and the caller cannot tell a page
// that does not exist from one that the condition shut out.
std::optional<Detail> read_detail(db::Rows rows) {
  if (!rows.next()) return std::nullopt;
  const db::Row& row = rows.row();
  Detail page{heading(row)};
  // Positions 6 to 13 follow the order in details_where(), and the author's columns come last,
  // from 14 on. A column put in between moves all that follow.
  page.scope = {row.get<Uuid>(6), row.get<Uuid>(7)};
  page.workspace = row.get<std::string>(8);
  page.project = row.get<std::string>(9);
  page.pinned = row.get<bool>(10);
  page.created_at = row.get<Micros>(11);
  page.supersedes_path = row.get<std::optional<std::string>>(12);
  page.expires_at = row.get<std::optional<Micros>>(13);
  page.author = author_from(row, 14);
  return page;
}

}  // namespace

// Reads three neighbouring columns, starting at `first`. The username decides: if it is null, as
// when a left join found no user, there is no author. The other two may be null on their own.
std::optional<Author> author_from(const db::Row& row, int first) {
  auto username = row.get<std::optional<std::string>>(first);
  if (!username) return std::nullopt;
  return Author{std::move(*username), row.get<std::optional<std::string>>(first + 1),
                row.get<std::optional<std::string>>(first + 2)};
}

// Applies no rule about who may see the page; the overload with a reader does that.
std::optional<Detail> detail(db::Connection& db, const Scope& scope, std::string_view path) {
  static const std::string statement =
      details_where("pg.workspace_id = ?1 AND pg.project_id = ?2 AND pg.path = ?3");
  return read_detail(db.query(statement, scope.workspace, scope.project, path));
}

// The reader's three values are parameters 4 to 6. A page that the reader may not see gives the
// same empty answer as a missing one.
std::optional<Detail> detail(db::Connection& db, const Scope& scope, std::string_view path, const Reader& reader) {
  static const std::string statement = details_where(
      "pg.workspace_id = ?1 AND pg.project_id = ?2 AND pg.path = ?3 AND " + visible("pg", 4));
  return read_detail(db.query(statement, scope.workspace, scope.project, path, reader.own_slots,
                              reader.sessions.sees_all, reader.sessions.owner));
}

// Finds the page only while this id is the latest version; the id of an older one gives nothing,
// even if its path still exists. Access is judged by the page's project.
std::optional<Detail> detail(db::Connection& db, const Uuid& page, const Viewer& viewer) {
  static const std::string statement =
      details_where("pg.id = ?1 AND " + access::readable("pg.project_id", 2));
  return read_detail(db.query(statement, page, viewer.is_unrestricted, viewer.person()));
}

// --- Lists ---------------------------------------------------------------------------------------

std::vector<Heading> headings(db::Connection& db, const Scope& scope, Expired expired) {
  static const std::string statement = fmt::format(
      "SELECT {} FROM pages pg WHERE pg.workspace_id = ?1 AND pg.project_id = ?2 AND {}"
      " ORDER BY pg.path",
      heading_columns, live("pg", 3));
  // Before all times, nothing has expired yet.
  const Micros now = expired == Expired::shown ? std::numeric_limits<Micros>::min() : now_micros();
  return read_headings(db.query(statement, scope.workspace, scope.project, now));
}

std::vector<Heading> headings(db::Connection& db, const Scope& scope, const Reader& reader,
                              std::string_view path_prefix) {
  // Compares the start of the path as plain text, so that "%" or "_" in the prefix stand for
  // themselves, as they would not with LIKE. Both length and substr count characters, so a prefix
  // beyond ASCII is cut at the right place.
  static const std::string statement = fmt::format(
      "SELECT {} FROM pages pg WHERE pg.workspace_id = ?1 AND pg.project_id = ?2 AND {} AND {}"
      " AND substr(pg.path, 1, length(?7)) = ?7 ORDER BY pg.path",
      heading_columns, live("pg", 3), visible("pg", 4));
  return read_headings(db.query(statement, scope.workspace, scope.project, now_micros(), reader.own_slots,
                                reader.sessions.sees_all, reader.sessions.owner, path_prefix));
}

std::vector<std::string> paths(db::Connection& db, const Scope& scope, const Reader& reader) {
  // Newest first, then by path. With INDEXED BY, SQLite refuses the statement if the index is gone
  // or cannot be used, so renaming or reshaping that index means changing this line as well.
  static const std::string statement = fmt::format(
      "SELECT pg.path FROM pages pg INDEXED BY idx_pages_project_latest_updated WHERE pg.workspace_id = ?1"
      " AND pg.project_id = ?2 AND {} AND {} ORDER BY pg.updated_at DESC, pg.path",
      live("pg", 3), visible("pg", 4));
  return db.all<std::string>(statement, scope.workspace, scope.project, now_micros(), reader.own_slots,
                             reader.sessions.sees_all, reader.sessions.owner);
}

// Looks up one path after another, so the result follows the caller's order and a path given twice
// comes twice. Paths without a latest version are skipped; the result can thus be shorter, and its
// positions need not match those of `paths`. Expired pages are included.
std::vector<Heading> headings(db::Connection& db, const Scope& scope, std::span<const std::string> paths) {
  static const std::string statement = fmt::format(
      "SELECT {} FROM pages pg WHERE pg.workspace_id = ?1 AND pg.project_id = ?2 AND pg.path = ?3 AND pg.is_latest = 1",
      heading_columns);
  std::vector<Heading> headings;
  for (const std::string& path : paths)
    for (Heading& page : read_headings(db.query(statement, scope.workspace, scope.project, path)))
      headings.push_back(std::move(page));
  return headings;
}

// Reads changes in portions, oldest first; the time and path of the last page received are where
// the next call goes on. After time 50 and "b.md", "c.md" at 50 and "a.md" at 51 follow, but
// "a.md" at 50 does not. The order must stay the one that the condition compares by, or pages
// would be skipped or repeated. The bound on the time alone is needed too: without it, an older
// page with a greater path would get in. If the path is null, its comparison is not true, and only
// later times count.
std::vector<Heading> changed_since(db::Connection& db, const Scope& scope, const Reader& reader, Micros since,
                                   std::optional<std::string_view> after_path, std::int64_t limit) {
  static const std::string statement = fmt::format(
      "SELECT {} FROM pages pg WHERE pg.workspace_id = ?1 AND pg.project_id = ?2 AND {}"
      " AND pg.updated_at >= ?4 AND (pg.updated_at > ?4 OR pg.path > ?5)"
      " AND {} ORDER BY pg.updated_at, pg.path LIMIT ?9",
      heading_columns, live("pg", 3), visible("pg", 6));
  return read_headings(
      db.query(statement, scope.workspace, scope.project, now_micros(), since, after_path, reader.own_slots,
               reader.sessions.sees_all, reader.sessions.owner, limit));
}

std::vector<Preview> recent(db::Connection& db, const Scope& scope, const Reader& reader,
                            const Filter& filter, std::int64_t limit) {
  // The scope's two ids, passed last to read_recent(), become parameters 10 and 11.
  static const RecentPages statements =
      recent_where("pg.workspace_id = ?10 AND pg.project_id = ?11");
  return read_recent(db, statements, reader, filter, limit, scope.workspace, scope.project);
}

std::vector<Preview> recent_pinned(db::Connection& db, const Scope& scope, const Reader& reader,
                                   const Filter& filter, std::int64_t limit) {
  // Like recent(), with two more conditions that need no parameters: the page is pinned and has
  // not been replaced.
  static const RecentPages statements =
      recent_where("pg.workspace_id = ?10 AND pg.project_id = ?11 AND pg.pinned = 1 AND NOT " + replaced("pg"));
  return read_recent(db, statements, reader, filter, limit, scope.workspace, scope.project);
}

std::vector<Preview> recent_anywhere(db::Connection& db, const Reader& reader, const Filter& filter,
                                     std::int64_t limit) {
  // No scope is given, so pages of every workspace can come, as far as the viewer may read their
  // projects. The viewer's two values take the places from 10 on.
  static const RecentPages statements = recent_where(access::readable("pg.project_id", 10));
  return read_recent(db, statements, reader, filter, limit, reader.viewer.is_unrestricted,
                     reader.viewer.person());
}

// Tells a session's title apart from that of another page in the project. If one has the same
// title key, "Fix login" becomes "Fix login (session 1a2b3c4d)", with the first eight characters
// of the session's id; otherwise the title is returned as it came, untrimmed. The session's own
// page is left out, since it would match itself when written again. Only the 100 pages changed
// last are compared, so an older one with the same title goes unnoticed.
std::string session_title(db::Connection& db, const Scope& scope, const Uuid& session,
                          std::string_view title) {
  static const std::string statement = fmt::format(
      "SELECT pg.title FROM pages pg WHERE pg.workspace_id = ?1 AND pg.project_id = ?2 AND {}"
      " AND pg.path <> ?4 ORDER BY pg.updated_at DESC LIMIT 100",
      live("pg", 3));
  // Keys are compared here rather than in SQL because title_key() is a C++ function; the wanted
  // one is made once, before the loop.
  const std::string wanted = title_key(title);
  for (const db::Row& row : db.query(statement, scope.workspace, scope.project, now_micros(),
                                     page_path::of_session(session)))
    if (title_key(row.get<std::string_view>(0)) == wanted)
      return fmt::format("{} (session {})", text::trim(title), session.text().substr(0, 8));
  return std::string(title);
}

// --- For upkeep ----------------------------------------------------------------------------------

std::vector<Signals> signals(db::Connection& db, const Scope& scope) {
  // Takes every latest version, also expired ones, and leaves judging expires_at to the caller.
  // The times of the last change and last access pass through by_present_clock, while expires_at
  // and compacted_at are read as stored. The columns are numbered 0 to 12 in the order of the
  // fields below.
  static const std::string statement = fmt::format(
      "SELECT id, path, title, tier, pinned, {}, access_count, {}, expires_at, salience,"
      " compacted_at, frontmatter_json, owner"
      " FROM pages WHERE workspace_id = ?1 AND project_id = ?2 AND is_latest = 1",
      clock::by_present_clock("updated_at"), clock::by_present_clock("last_accessed_at"));
  std::vector<Signals> pages;
  for (const db::Row& row : db.query(statement, scope.workspace, scope.project)) {
    pages.push_back({
        .id = row.get<Uuid>(0),
        .path = row.get<std::string>(1),
        .title = row.get<std::string>(2),
        .tier = record::parse<Tier>(row.get<std::string_view>(3)),
        .pinned = row.get<bool>(4),
        .updated_at = row.get<Micros>(5),
        .access_count = row.get<std::int64_t>(6),
        .last_accessed_at = row.get<std::optional<Micros>>(7),
        .expires_at = row.get<std::optional<Micros>>(8),
        .salience = row.get<std::optional<double>>(9),
        .compacted_at = row.get<std::optional<Micros>>(10),
        .frontmatter = json::parse(row.get<std::string_view>(11)),
        .owner = row.get<std::optional<std::string>>(12),
    });
  }
  return pages;
}

// Finds the pages that have an owner and are hidden from a reader without any identity. IS NOT
// TRUE matters here: comparing with a null owner can give null, and a plain NOT would leave it
// null and drop the page.
std::unordered_set<std::string> personal_paths(db::Connection& db, const Scope& scope) {
  // To somebody who owns nothing.
  static const std::string statement = fmt::format(
      "SELECT pg.path FROM pages pg WHERE pg.workspace_id = ?1 AND pg.project_id = ?2"
      " AND pg.is_latest = 1 AND pg.owner IS NOT NULL AND ({}) IS NOT TRUE",
      visible("pg", 3));
  std::unordered_set<std::string> paths;
  // The last three arguments stand where other queries pass the reader's own slots, whether all
  // sessions are seen, and the owner.
  for (const db::Row& row :
       db.query(statement, scope.workspace, scope.project, nullptr, false, nullptr))
    paths.insert(row.get<std::string>(0));
  return paths;
}

// Counts the page_access rows that belong to the latest version's id; rows under an earlier
// version's id are not added. A page without such rows is absent from the map, so callers have to
// read a missing entry as zero.
std::unordered_map<Uuid, std::int64_t> readers(db::Connection& db, const Scope& scope) {
  std::unordered_map<Uuid, std::int64_t> readers;
  for (const db::Row& row :
       db.query("SELECT a.page_id, COUNT(*) FROM pages pg JOIN page_access a ON a.page_id = pg.id"
                " WHERE pg.workspace_id = ?1 AND pg.project_id = ?2 AND pg.is_latest = 1"
                " GROUP BY a.page_id",
                scope.workspace, scope.project))
    readers.emplace(row.get<Uuid>(0), row.get<std::int64_t>(1));
  return readers;
}

// Selects by a range of paths, from `directory` up to but not including `end`. For "notes/" the
// end is "notes0", since "0" follows "/" in ASCII, so "notes/a.md" is inside. The closing slash
// matters: "notes" would end at "notet" and also take in "notes-old.md".
std::unordered_map<std::string, Uuid> latest_ids(db::Connection& db, const Scope& scope,
                                                 std::string_view directory) {
  std::string end(directory);
  // An empty directory stands for the whole project. It has no last character to raise, so the end
  // is the highest code point in Unicode, after which no ordinary path sorts.
  if (directory.empty())
    end = "\U0010FFFF";
  else
    ++end.back();
  std::unordered_map<std::string, Uuid> ids;
  for (const db::Row& row :
       db.query("SELECT path, id FROM pages"
                " WHERE workspace_id = ?1 AND project_id = ?2 AND is_latest = 1"
                " AND path >= ?3 AND path < ?4",
                scope.workspace, scope.project, directory, end))
    ids.emplace(row.get<std::string>(0), row.get<Uuid>(1));
  return ids;
}

}  // namespace orvane::pages
