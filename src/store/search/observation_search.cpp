/*
 * Finds observations of one project by their words and turns them into hits with a marked snippet.
 * find_rows hands the text to find_text together with a check of project and session owner;
 * in_project reads the rows that come back and keeps their order.
 */
#include "store/search/observation_search.h"

#include <algorithm>
#include <fmt/format.h>

#include "core/match_snippet.h"
#include "core/page_snippet.h"
#include "store/words/fts_query.h"

namespace orvane::observation_search {

std::vector<TextMatch> find_rows(db::Connection& db, const Scope& project, std::string_view text,
                                 const Stopwords& stopwords, const Reader& reader,
                                 std::int64_t wanted, std::int64_t enough) {
  static const std::string statement = fmt::format(
      "SELECT 1 FROM observations o JOIN sessions s ON s.id = o.session_id"
      " WHERE o.rowid = ?1 AND o.project_id = ?2 AND {}",
      visible_to_owner("s.actor_user", 3));
  // The session's actor_user decides who may see an observation, hence the join. A row whose
  // session is gone is not visible.
  const auto is_visible = [&](std::int64_t row) {
    return db.query(statement, row, project.project, reader.sessions.sees_all, reader.sessions.owner)
        .next();
  };
  return find_text(db, observations_text,
                   {.text = text,
                    .stopwords = stopwords,
                    .project = project.project,
                    .accepts = is_visible,
                    .keeps_secrets = hides_sessions(db, reader.sessions),
                    .wanted = wanted,
                    .enough = enough});
}

std::vector<Hit> in_project(db::Connection& db, const Scope& project, const PageQuery& query,
                            const Reader& reader, const Config& config) {
  const Stopwords stopwords = orvane::stopwords(config.search.fts.stopwords);
  const std::vector<SearchWord> words = fts::search_words(query.text, stopwords);

  const std::vector<TextMatch> matches =
      find_rows(db, project, query.text, stopwords, reader, query.limit, query.limit);
  // One match with a large enough share keeps the weaker ones too. With none, or with no matches
  // at all, the result is empty.
  if (std::ranges::none_of(matches, [](const TextMatch& match) { return match.share >= least_share; })) return {};
  std::vector<Hit> hits;
  for (const auto& [observation, score, share] : matches) {
    db::Rows rows = db.query(
        "SELECT id, kind, title, body, created_at FROM observations WHERE rowid = ?1", observation);
    rows.next();
    const db::Row& row = rows.row();
    const auto body = row.get<std::string_view>(3);
    std::string snippet = match_snippet(body, words);
    // Without a marked word in the body the hit still gets a text, made from body and title.
    if (snippet.empty()) snippet = page_snippet(body, row.get<std::string_view>(2));
    hits.push_back({row.get<Uuid>(0), row.get<std::string>(1), row.get<std::string>(2),
                    std::move(snippet), score, row.get<Micros>(4)});
  }
  return hits;
}

}  // namespace orvane::observation_search
