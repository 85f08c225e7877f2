/*
 * Finds a project's observations by their words and turns them into hits that a given reader may
 * see. The full-text search comes first and yields only row numbers and scores; in_project then
 * loads each row in that order, drops those of other projects or hidden sessions, and cuts a
 * snippet until the limit is reached.
 */
#include "store/observation_search.h"

#include <fmt/format.h>

#include "core/match_snippet.h"
#include "core/page_snippet.h"
#include "store/fts_query.h"

namespace orvane::observation_search {

// Narrows the search to the span between the project's first and last row. Rows of other projects
// can lie inside it: a project with rows 5 and 90 searches 5 to 90, whoever owns those between.
// Callers must therefore check the project of each match. A project without observations has no
// span and gives no matches.
std::vector<TextMatch> find_rows(db::Connection& db, const Scope& project, std::string_view text,
                                 const Stopwords& stopwords) {
  constexpr std::int64_t wanted = 120;
  const auto row = [&](std::string_view sql) {
    return db.value<std::optional<std::int64_t>>(sql, project.project);
  };
  const auto first = row("SELECT MIN(rowid) FROM observations WHERE project_id = ?1");
  const auto last = row("SELECT MAX(rowid) FROM observations WHERE project_id = ?1");
  if (!first || !last) return {};
  return find_text(db, observations_text,
                   {.text = text, .stopwords = stopwords, .first_row = *first, .last_row = *last},
                   wanted)
      .best;
}

std::vector<Hit> in_project(db::Connection& db, const Scope& project, const PageQuery& query,
                            const Reader& reader, const Config& config) {
  // Built once and reused. The visibility condition takes parameters 4 and 5, so sees_all and
  // owner must be bound last and in that order.
  static const std::string statement = fmt::format(
      "SELECT o.id, o.kind, o.title, o.body, o.created_at FROM observations o"
      " JOIN sessions s ON s.id = o.session_id WHERE o.rowid = ?1 AND o.workspace_id = ?2"
      " AND o.project_id = ?3 AND {}",
      visible_to_owner("s.actor_user", 4));
  const Stopwords stopwords = orvane::stopwords(config.search.fts.stopwords);
  std::vector<SearchWord> words;
  for (const std::string& word : fts::words(query.text, stopwords)) words.emplace_back(word);

  std::vector<Hit> hits;
  for (const auto& [observation, score] : find_rows(db, project, query.text, stopwords)) {
    if (std::ssize(hits) == query.limit) break;
    db::Rows rows = db.query(statement, observation, project.workspace, project.project,
                             reader.sessions.sees_all, reader.sessions.owner);
    // No row means that the match belongs to another scope or to a session this reader may not
    // see. It doesn't count towards the limit, but as candidates are fetched beforehand, fewer
    // hits than the limit can come back.
    if (!rows.next()) continue;
    const db::Row& row = rows.row();
    const auto body = row.get<std::string_view>(3);
    std::string snippet = match_snippet(body, words);
    // Without a marked passage from the body, the hit still gets a general excerpt, made from body
    // and title.
    if (snippet.empty()) snippet = page_snippet(body, row.get<std::string_view>(2));
    hits.push_back({row.get<Uuid>(0), row.get<std::string>(1), row.get<std::string>(2),
                    std::move(snippet), score, row.get<Micros>(4)});
  }
  return hits;
}

}  // namespace orvane::observation_search
