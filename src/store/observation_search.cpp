#include "store/observation_search.h"

#include <algorithm>
#include <fmt/format.h>
#include <fmt/ranges.h>

#include "core/match_snippet.h"
#include "core/page_snippet.h"
#include "store/fts_query.h"
#include "store/rare_words.h"

namespace orvane::observation_search {
namespace {

std::string words_expression(db::Connection& db, const Plan& plan, std::string_view text,
                             const Stopwords& stopwords) {
  if (fts::has_syntax(text)) return fts::expression(db, text, stopwords);
  std::vector<std::string> terms;
  for (const std::string& word : fts::words(text, stopwords))
    terms.push_back(fmt::format("\"{}\"", word));
  const auto words = by_rarity(terms, [&](const std::string& term, std::int64_t most) {
    return db.value<std::int64_t>(
        "SELECT COUNT(*) FROM (SELECT 1 FROM observations_fts WHERE observations_fts MATCH ?1"
        " AND rowid BETWEEN ?2 AND ?3 LIMIT ?4)",
        term, plan.first_row, plan.last_row, most);
  });
  return fmt::to_string(fmt::join(words.rare, " OR "));
}

}  // namespace

Plan plan(db::Connection& db, const Scope& project, std::string_view text,
          const Stopwords& stopwords) {
  const auto row = [&](std::string_view sql) {
    return db.value<std::optional<std::int64_t>>(sql, project.project);
  };
  const auto first = row("SELECT MIN(rowid) FROM observations WHERE project_id = ?1");
  const auto last = row("SELECT MAX(rowid) FROM observations WHERE project_id = ?1");
  if (!first || !last) return {};
  Plan plan{*first, *last};
  if (std::string words = words_expression(db, plan, text, stopwords); !words.empty())
    plan.indexes.push_back({"observations_fts", std::move(words)});
  if (auto cjk = fts::cjk_expression(text))
    plan.indexes.push_back({"observations_cjk_fts", std::move(*cjk)});
  return plan;
}

std::vector<Hit> in_project(db::Connection& db, const Scope& project, const PageQuery& query,
                            const Reader& reader, const Config& config) {
  const Stopwords stopwords = orvane::stopwords(config.search.fts.stopwords);
  const Plan plan = observation_search::plan(db, project, query.text, stopwords);
  std::vector<SearchWord> words;
  for (const std::string& word : fts::words(query.text, stopwords)) words.emplace_back(word);

  std::vector<Hit> hits;
  for (const auto& [table, expression] : plan.indexes) {
    const std::string statement = fmt::format(
        "SELECT o.id, o.kind, o.title, o.body, {0}.rank, o.created_at FROM {0}"
        " CROSS JOIN observations o ON o.rowid = {0}.rowid JOIN sessions s ON s.id = o.session_id"
        " WHERE {0} MATCH ?1 AND {0}.rowid BETWEEN ?2 AND ?3 AND o.workspace_id = ?4"
        " AND o.project_id = ?5 AND {1} ORDER BY {0}.rank LIMIT ?8",
        table, visible_to_owner("s.actor_user", 6));
    for (const db::Row& row :
         db.query(statement, expression, plan.first_row, plan.last_row, project.workspace,
                  project.project, reader.sessions.sees_all, reader.sessions.owner, query.limit)) {
      const auto id = row.get<Uuid>(0);
      if (std::ranges::count(hits, id, &Hit::id) > 0) continue;
      const auto body = row.get<std::string_view>(3);
      std::string snippet = match_snippet(body, words);
      if (snippet.empty()) snippet = page_snippet(body, row.get<std::string_view>(2));
      hits.push_back({id, row.get<std::string>(1), row.get<std::string>(2), std::move(snippet),
                      row.get<double>(4), row.get<Micros>(5)});
    }
  }
  if (std::ssize(hits) > query.limit) hits.resize(query.limit);
  return hits;
}

}  // namespace orvane::observation_search
