/*
 * Gathers pages for a search from four kinds of evidence: words in the pages, names of entities,
 * links between pages and observations from sessions. The finders share search.found, keyed by
 * page row, where each writes its own rank, explanation and part of the score, so a page can
 * collect parts from several of them. The link finder starts from what is already there, so it
 * depends on finders that ran before it. Search::eligible() supplies the condition on pages for
 * all of their page statements. It uses the parameters up to ?10, which is why the finders number
 * their own from ?11.
 */
#include "store/search_sources.h"

#include <algorithm>
#include <fmt/format.h>
#include <fmt/ranges.h>
#include <limits>

#include "base/digest.h"
#include "store/fts_query.h"
#include "store/observation_search.h"
#include "store/rare_words.h"

namespace orvane {
namespace {

// What the best page of a source is worth beside one with all the words. Tried on the questions of
// tests/wiki_questions.txt: names help between pages that say much the same.
constexpr double entity_weight = 0.2;
// Multiplied by the whole score of the page that leads there, not by first_place as the other two
// are: a page with 0.1 passes on 0.03.
constexpr double link_weight = 0.3;
constexpr double session_weight = 0.5;

std::vector<SearchWord> search_words(std::string_view text, const Stopwords& stopwords) {
  std::vector<SearchWord> words;
  for (const std::string& word : fts::words(text, stopwords)) words.emplace_back(word);
  return words;
}

// The star has to stand outside the quotes, where FTS5 reads it as "begins with"; the quotes keep
// the word itself from being read as an operator.
std::string fts_term(const SearchWord& word) {
  return fmt::format("\"{}\"{}", word.text, word.is_beginning ? "*" : "");
}

// The moment against which expiry is judged. A wish for expired pages wins over as_of, which in
// turn wins over the current time.
Micros reference_time(const PageQuery& query) {
  // Before all times, nothing has expired yet.
  if (query.includes_expired) return std::numeric_limits<Micros>::min();
  return query.as_of.value_or(now_micros());
}

// --- Words ---------------------------------------------------------------------------------------

// Hyphenated names stand in `title` and `body` as a whole, in these columns by their parts.
constexpr std::string_view words_of_pages = "{path_search title_parts body_parts}";

// The column filter holds for the whole bracket: "red" and "blue"* give {path_search title_parts
// body_parts}:("red" OR "blue"*).
std::string alternatives(const std::vector<std::string>& terms) {
  return fmt::format("{}:({})", words_of_pages, fmt::join(terms, " OR "));
}

// Builds the FTS5 expression for pages_fts. An empty result means that there is nothing to look
// for, and match_words then runs no statement.
std::string page_expression(const Search& search) {
  const std::string project =
      search.project
          ? fmt::format("project_word:\"{}\" AND ", digest::hex(search.project->project.bytes))
          : "";
  if (fts::has_syntax(search.query.text)) {
    const std::string wanted = fts::expression(search.db, search.query.text, search.stopwords);
    // AND binds tighter than OR in FTS5. Without the brackets, a question such as a OR b would tie
    // only a to the project.
    return wanted.empty() ? wanted : fmt::format("{}({})", project, wanted);
  }

  std::vector<std::string> terms;
  for (const SearchWord& word : search.words) terms.push_back(fts_term(word));
  // Counts within the project if there is one. The inner LIMIT ends the count at `most`, so a very
  // common word costs no more than that many rows.
  auto [rare, common] = by_rarity(terms, [&](const std::string& term, std::int64_t most) {
    return search.db.value<std::int64_t>(
        "SELECT COUNT(*) FROM (SELECT 1 FROM pages_fts WHERE pages_fts MATCH ?1 LIMIT ?2)",
        project + alternatives({term}), most);
  });
  if (rare.empty()) return {};
  const std::string looked_at = project + alternatives(rare);
  if (common.empty()) return looked_at;
  // The rare terms join the common ones so that this second group never excludes a page: with rare
  // "zebra" and common "page" it becomes ("page" OR "zebra"), which each page with "zebra" meets.
  // The common words thus affect only the ranking.
  common.insert(common.end(), rare.begin(), rare.end());
  return fmt::format("{} AND {}", looked_at, alternatives(common));
}

struct WordMatch {
  std::int64_t page;
  double score;  // lower is better
};

std::vector<WordMatch> match_words(const Search& search, std::string_view table,
                                   std::string_view weights, const std::string& expression) {
  if (expression.empty()) return {};
  // CROSS JOIN makes SQLite read the full-text table first and look up pages by rowid. The MATCH
  // on rank sets the column weights for this statement; a column with weight 0.0 can match but
  // adds nothing to the score.
  const std::string statement = fmt::format(
      "SELECT pg.rowid, {0}.rank FROM {0} CROSS JOIN pages pg ON pg.rowid = {0}.rowid"
      " WHERE {0} MATCH ?11 AND {0}.rank MATCH '{1}' AND {2} ORDER BY {0}.rank LIMIT ?12",
      table, weights, search.eligible());
  std::vector<WordMatch> matches;
  for (const db::Row& row : search.pages(statement, expression, search.candidates))
    matches.push_back({row.get<std::int64_t>(0), row.get<double>(1)});
  return matches;
}

// Searches both full-text tables and adds the scores of a page that is in both, so that a question
// in mixed scripts favours pages that fit both halves.
void find_by_words(Search& search) {
  const auto ordinary = match_words(search, "pages_fts", "bm25(0.0, 0.0, 2.0, 5.0, 1.0, 0.0)",
                                    page_expression(search));
  const auto cjk = match_words(search, "pages_cjk_fts", "bm25(5.0, 1.0, 2.0)",
                               fts::cjk_expression(search.query.text).value_or(""));
  std::vector<WordMatch> matches;
  for (const auto* list : {&ordinary, &cjk}) {
    for (const auto& [page, score] : *list) {
      const auto known = std::ranges::find(matches, page, &WordMatch::page);
      if (known == matches.end())
        matches.push_back({page, score});
      else
        known->score += score;
    }
  }
  std::ranges::stable_sort(matches, {}, &WordMatch::score);
  std::uint32_t place = 0;
  for (const auto& [page, score] : matches) {
    ScoreDetails& details = search.found[page];
    details.fts_rank = ++place;
    details.fts_score = score;
    // Scores from bm25 are negative, so dividing by the best, which is first after the sort, gives
    // 1 for it and less for the others: -4 beside -8 gets half of first_place.
    details.rrf.fts = first_place * score / matches.front().score;
  }
}

// --- Names ---------------------------------------------------------------------------------------

struct NameMatch {
  std::int64_t page;
  double weight = 0;
  std::vector<std::string> names{};
};

// The fewer pages a name is on, the more it tells.
void find_by_names(Search& search) {
  const std::string linked = fmt::format(
      "SELECT pg.rowid FROM entity_page_links l JOIN pages pg ON pg.id = l.page_id"
      " WHERE l.entity_id = ?11 AND (l.superseded_at IS NULL OR ?3 IS NOT NULL OR ?4) AND {}"
      " LIMIT ?12",
      search.eligible());
  std::vector<std::string> terms;
  for (const SearchWord& word : search.words) terms.push_back(fts_term(word));
  if (terms.empty()) return;

  std::vector<NameMatch> matches;
  for (const db::Row& entity :
       search.db.query("SELECT e.id, e.name FROM entities_fts CROSS JOIN entities e ON e.rowid = "
                       "entities_fts.rowid"
                       " WHERE entities_fts MATCH ?1 AND e.workspace_id = ?2 AND e.project_id = ?3"
                       " ORDER BY entities_fts.rank LIMIT ?4",
                       fmt::to_string(fmt::join(terms, " OR ")), search.project->workspace,
                       search.project->project, search.candidates)) {
    // Collected before they are used, as the weight of a name needs the number of its pages. Only
    // eligible pages count, and no more than search.candidates.
    std::vector<std::int64_t> pages;
    for (const db::Row& row : search.pages(linked, entity.get<Uuid>(0), search.candidates))
      pages.push_back(row.get<std::int64_t>(0));
    for (const std::int64_t page : pages) {
      auto match = std::ranges::find(matches, page, &NameMatch::page);
      if (match == matches.end()) match = matches.insert(match, {page});
      // A name on four pages adds 0.25 to each. A page that also has a name to itself reaches
      // 1.25, which is cut to 1 for the score below but kept whole in entity_weight.
      match->weight += 1.0 / static_cast<double>(pages.size());
      match->names.push_back(entity.get<std::string>(1));
    }
  }

  std::ranges::stable_sort(matches, std::greater(), &NameMatch::weight);
  std::uint32_t place = 0;
  for (NameMatch& match : matches) {
    ScoreDetails& details = search.found[match.page];
    details.entity_rank = ++place;
    details.entity_weight = match.weight;
    details.matched_entities = std::move(match.names);
    details.rrf.entity = first_place * entity_weight * std::min(match.weight, 1.0);
  }
}

// --- Links ---------------------------------------------------------------------------------------

// A page without the words may still hold the answer when the best ones lead to it.
void find_by_links(Search& search) {
  constexpr std::size_t most_seeds = 10;
  constexpr std::int64_t links_of_each = 20;
  const auto linked = [&](std::string_view seed_end, std::string_view other_end) {
    return fmt::format(
        "SELECT pg.rowid, seed.path, NULLIF(l.link_type, 'references') FROM pages seed"
        " JOIN links l ON l.{} = seed.id JOIN pages pg ON pg.id = l.{}"
        " WHERE seed.rowid = ?11 AND {} LIMIT ?12",
        seed_end, other_end, search.eligible());
  };
  const struct {
    std::string statement, direction;
  } ways[] = {{linked("from_page_id", "to_page_id"), "outgoing"},
              {linked("to_page_id", "from_page_id"), "incoming"}};

  // A copy taken before the loop adds to search.found, so pages reached by a link do not become
  // seeds themselves and the search goes one link deep.
  std::vector<std::pair<double, std::int64_t>> seeds;
  for (const auto& [page, details] : search.found) seeds.emplace_back(details.rrf.sum(), page);
  std::ranges::sort(seeds, std::greater());
  seeds.resize(std::min(seeds.size(), most_seeds));

  std::uint32_t place = 0;
  for (const auto& [score, seed] : seeds) {
    for (const auto& [statement, direction] : ways) {
      for (const db::Row& row : search.pages(statement, seed, links_of_each)) {
        const auto [entry, is_new] = search.found.try_emplace(row.get<std::int64_t>(0));
        // Pages that another source found, or that a better seed has reached, keep what they have.
        // Seeds go from best to worst, so a new page gets its score from the best seed that leads
        // to it.
        if (!is_new) continue;
        ScoreDetails& details = entry->second;
        details.graph_rank = ++place;
        details.graph_via =
            GraphVia{row.get<std::string>(1), direction, row.get<std::optional<std::string>>(2)};
        details.rrf.graph = link_weight * score;
      }
    }
  }
}

// --- Sessions ------------------------------------------------------------------------------------

struct SessionMatch {
  std::int64_t page;
  double strength;
  std::vector<std::string> observations;
};

// The page of a session says little; what happened there may say more.
void find_by_observations(Search& search) {
  constexpr std::size_t most_observations = 3;
  const auto plan =
      observation_search::plan(search.db, *search.project, search.query.text, search.stopwords);
  std::vector<SessionMatch> matches;
  for (const auto& [table, expression] : plan.indexes) {
    const std::string statement = fmt::format(
        "SELECT pg.rowid, o.id, {0}.rank FROM {0} CROSS JOIN observations o ON o.rowid = {0}.rowid"
        " JOIN sessions s ON s.id = o.session_id"
        " JOIN pages pg ON pg.path = 'sessions/' || uuid_text(s.id) || '.md'"
        " WHERE {0} MATCH ?11 AND {0}.rowid BETWEEN ?12 AND ?13 AND o.workspace_id = ?1"
        " AND o.project_id = ?2 AND {1} AND {2}"
        " ORDER BY {0}.rank LIMIT ?16",
        table, visible_to_owner("s.actor_user", 14), search.eligible());
    // Starts anew for each table, since bm25 scores of different tables have no common scale. Rows
    // come best first, so the first one sets it: -6 after -8 has strength 0.75.
    std::optional<double> best;
    // Several observations often fall on one session page, so four times as many rows are read as
    // pages are wanted. The arguments fill ?11 to ?16 in order.
    for (const db::Row& row : search.pages(statement, expression, plan.first_row, plan.last_row,
                                           search.reader.sessions.sees_all,
                                           search.reader.sessions.owner, 4 * search.candidates)) {
      const auto page = row.get<std::int64_t>(0);
      const auto rank = row.get<double>(2);
      if (!best) best = rank;
      auto match = std::ranges::find(matches, page, &SessionMatch::page);
      // The first row of a page fixes its strength; later ones add only their ids, up to
      // most_observations.
      if (match == matches.end()) match = matches.insert(match, {page, rank / *best, {}});
      if (match->observations.size() < most_observations)
        match->observations.push_back(row.get<Uuid>(1).text());
    }
  }

  std::uint32_t place = 0;
  for (SessionMatch& match : matches) {
    ScoreDetails& details = search.found[match.page];
    details.observation_rank = ++place;
    details.observation_ids = std::move(match.observations);
    details.rrf.observation = first_place * session_weight * match.strength;
  }
}

bool always(const Search&) {
  return true;
}
bool in_a_project(const Search& search) {
  return search.project.has_value();
}
// Links and observations are left out when the question is about a former time.
bool in_the_present(const Search& search) {
  return search.project && !search.query.as_of;
}
bool among_sessions(const Search& search) {
  return in_the_present(search) && search.config.retrieval.observation_stream;
}

}  // namespace

// `words` is built with the member `stopwords`, so the class has to declare that one first. For
// candidates, a limit of 3 gives 20, 10 gives 40, and 200 gives 500 rather than 800.
Search::Search(db::Connection& db, const std::optional<Scope>& project, const PageQuery& query,
               const Reader& reader, const Config& config)
    : db(db),
      project(project),
      query(query),
      reader(reader),
      config(config),
      stopwords(orvane::stopwords(config.search.fts.stopwords)),
      words(search_words(query.text, stopwords)),
      candidates(std::min(query.limit + 300, std::max<std::int64_t>(4 * query.limit, 20))),
      now_(reference_time(query)) {}

// With a time in ?3, takes the version valid then; an empty valid_to means that it still holds.
// Without one, takes the latest version, and older ones only if ?4 is set. ?1 and ?2 are the
// workspace and project, or ?1 alone serves the check of readable projects.
std::string Search::eligible() const {
  const std::string place = project ? "pg.workspace_id = ?1 AND pg.project_id = ?2"
                                    : access::readable("pg.project_id", 1);
  return fmt::format(
      "{} AND CASE WHEN ?3 IS NOT NULL THEN pg.valid_from <= ?3 AND COALESCE(pg.valid_to > ?3, 1)"
      "   AND {} WHEN pg.is_latest THEN {} ELSE ?4 AND {} END AND {} AND {}",
      place, pages::unexpired("pg", 5), pages::unexpired("pg", 5), pages::unexpired_page("pg", 5),
      pages::matches("pg", 6), pages::visible_slot("pg", 10));
}

// The order matters: "graph" follows "entity" and "fts" because it takes its seeds from their
// pages, and stands before "observation", whose pages therefore serve as no seeds.
const std::vector<SearchSource>& search_sources() {
  static const std::vector<SearchSource> sources = {
      {"entity", in_a_project, find_by_names, &SearchTimes::entity_ms},
      {"fts", always, find_by_words, &SearchTimes::fts_ms},
      {"graph", in_the_present, find_by_links, &SearchTimes::graph_ms},
      {"observation", among_sessions, find_by_observations, &SearchTimes::observation_ms},
  };
  return sources;
}

}  // namespace orvane
