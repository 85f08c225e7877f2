/*
 * Reads what one project has of a session, a page at a time, filtered by kind and by words. Both
 * filters become bound values of one shared condition, NULL meaning no filter, so the total and
 * the entries are chosen by the same rule. Words are looked up in two full-text indexes, one of
 * them for Chinese, Japanese and Korean text, and a hit in either is enough. Entry::table gives
 * the field names under which the result goes out.
 */
#include "store/sessions/observation_listing.h"

#include <fmt/format.h>

#include "store/words/fts_query.h"

namespace orvane::observations {
namespace {

// The rows of a session lie close together, and the search looks at no others. Without the plus SQLite
// walks through all that happened in the project.
constexpr std::string_view matches =
    "FROM observations WHERE session_id = ?1 AND +workspace_id = ?2 AND +project_id = ?3"
    " AND (?4 IS NULL OR kind IN (SELECT value FROM json_each(?4)))"
    " AND (?5 IS NULL OR rowid IN ("
    "   SELECT rowid FROM observations_fts WHERE observations_fts MATCH ?5"
    "     AND rowid BETWEEN (SELECT MIN(rowid) FROM observations WHERE session_id = ?1)"
    "       AND (SELECT MAX(rowid) FROM observations WHERE session_id = ?1)"
    "   UNION ALL SELECT rowid FROM observations_cjk_fts WHERE observations_cjk_fts MATCH ?6"
    "     AND rowid BETWEEN (SELECT MIN(rowid) FROM observations WHERE session_id = ?1)"
    "       AND (SELECT MAX(rowid) FROM observations WHERE session_id = ?1)))";

// Stands in for the index that has nothing to look for, and matches no row there.
constexpr std::string_view no_words = "\"\"";  // SQLite refuses an empty expression

}  // namespace

std::optional<Uuid> session_of(db::Connection& db, const Uuid& observation) {
  return db.one<Uuid>("SELECT session_id FROM observations WHERE id = ?1", observation);
}

Page list(db::Connection& db, const Part& part, const Query& query, const Stopwords& stopwords) {
  std::optional<std::string> kinds;
  // No kinds leaves this NULL, which lets all through; an empty JSON array would let none through.
  if (!query.kinds.empty()) {
    json::Array names;
    // Rows hold the stored name, so a query for subagent_stop looks for 'other' and finds whatever
    // else is stored as that.
    for (const HookEvent kind : query.kinds) names.emplace_back(stored_kind(kind));
    kinds = json::write(names);
  }
  std::optional<std::string> words;
  std::string cjk(no_words);
  if (query.text) {
    const std::string expression = fts::expression(db, *query.text, stopwords);
    const auto cjk_expression = fts::cjk_expression(*query.text);
    // Only a non-NULL ?5 switches the word filter on. For "缓存" alone the ordinary expression may
    // be empty, so words becomes the empty phrase: left NULL, it would list the whole session.
    // When neither expression has anything, as for " ", it stays NULL and all rows are found.
    if (!expression.empty() || cjk_expression) words = expression.empty() ? no_words : expression;
    if (cjk_expression) cjk = *cjk_expression;
  }

  static const std::string count = fmt::format("SELECT COUNT(*) {}", matches);
  // Counted without limit and offset, so a page beyond the end still tells how many there are. The
  // number elsewhere heeds neither kinds nor words.
  Page page{.total = db.value<std::uint64_t>(count, part.session, part.scope.workspace,
                                             part.scope.project, kinds, words, cjk),
            .elsewhere = db.value<std::uint64_t>(
                "SELECT COUNT(*) FROM observations WHERE session_id = ?1"
                " AND NOT (workspace_id = ?2 AND project_id = ?3)",
                part.session, part.scope.workspace, part.scope.project)};
  // The direction cannot be a bound value, so this text is made anew for each call. Rows of the
  // same time are ordered by rowid in the same direction; otherwise they could change places
  // between two pages, and one be shown twice and another not at all.
  const std::string rows = fmt::format(
      "SELECT id, kind, title, body, importance, created_at, extension, source_event {0}"
      " ORDER BY created_at {1}, rowid {1} LIMIT ?7 OFFSET ?8",
      matches, query.order == Order::oldest_first ? "ASC" : "DESC");
  for (const db::Row& row :
       db.query(rows, part.session, part.scope.workspace, part.scope.project, kinds, words, cjk,
                query.limit, query.offset)) {
    page.entries.push_back({.id = row.get<Uuid>(0).text(),
                            .session_id = part.session.text(),
                            .kind = row.get<std::string>(1),
                            .title = row.get<std::string>(2),
                            .body = row.get<std::string>(3),
                            .importance = row.get<std::uint8_t>(4),
                            .created_at = rfc3339(row.get<Micros>(5)),
                            .extension = row.get<std::optional<std::string>>(6),
                            .source_event = row.get<std::optional<std::string>>(7)});
  }
  return page;
}

// Made at the first call and kept, so the reference stays valid.
const record::Table& Entry::table() {
  static const auto table = record::Table::of<Entry>("SessionObservation", {
      record::required<&Entry::id>("id"),
      record::required<&Entry::session_id>("session_id"),
      record::required<&Entry::kind>("kind"),
      record::required<&Entry::title>("title"),
      record::required<&Entry::body>("body"),
      record::required<&Entry::importance>("importance"),
      record::required<&Entry::created_at>("created_at"),
      record::optional<&Entry::extension>("extension"),
      record::optional<&Entry::source_event>("source_event"),
  });
  return table;
}

}  // namespace orvane::observations
