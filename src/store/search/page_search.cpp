/*
 * Turns a question into a ranked list of pages. For each project, search_one lets the sources fill
 * a Search with rows and scores, goes through the rows from the highest fused score down, reads
 * each page and has Judge multiply the score by the page's weight. Reading stops once no later row
 * can reach the best ones; then repeated sessions are joined, the list is cut to the limit and
 * snippets are made. Ranks are negated scores. One PageResults serves all projects of a call, so
 * hits, sources and times add up in it.
 */
#include "store/search/page_search.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <fmt/format.h>
#include <map>
#include <queue>
#include <ranges>
#include <set>
#include <unordered_set>

#include "core/match_snippet.h"
#include "core/page_path.h"
#include "core/page_snippet.h"
#include "core/title_key.h"
#include "store/pages/authority.h"
#include "store/pages/evidence.h"
#include "store/pages/feedback.h"
#include "store/search/query_signals.h"
#include "store/search/query_text.h"
#include "store/search/sources.h"

namespace orvane {

const record::Table& SearchTimes::table() {
  using S = SearchTimes;
  static const auto table = record::Table::of<S>(
      "QueryTimings", {
                          record::optional<&S::fts_ms>("fts_ms").left_out(),
                          record::optional<&S::entity_ms>("entity_ms").left_out(),
                          record::optional<&S::vector_ms>("vector_ms").left_out(),
                          record::optional<&S::graph_ms>("graph_ms").left_out(),
                          record::optional<&S::observation_ms>("observation_ms").left_out(),
                          record::optional<&S::rerank_ms>("rerank_ms").left_out(),
                      });
  return table;
}

namespace page_search {
namespace {

// --- What speaks for a page in any case ----------------------------------------------------------

// How sure a page is: from 0 to 0.95, more with each session that led to it, less with its age and
// with each page that it contradicts.
double confidence(const page_evidence::Support& support, Micros now) {
  constexpr double month = 30 * 24 * 3600;
  // Evidence beyond one per session adds 0.2 each, at most 1 in all; the min keeps the difference
  // from going below zero. With 3 sessions, 5 pieces of evidence, no age and no contradictions,
  // strength is 3.4 and the result 1 - exp(-3.4 / 3), about 0.68.
  const double repeated = 0.2 * (support.evidence - std::min(support.evidence, support.sessions));
  const double strength = support.sessions + std::min(repeated, 1.0);
  const double age =
      support.newest ? std::max(0.0, static_cast<double>(now - *support.newest)) / micros_per_second
                     : 0.0;
  // Age takes away half at most: 30 days give 0.5 + 0.5 * exp(-1), about 0.68. Support without a
  // date, or dated after now, counts as fresh.
  const double recency = 0.5 + 0.5 * std::exp(-age / month);
  return std::min(0.95, recency * (1 - std::exp(-strength / 3)) / (1 + support.contradicted_pages));
}

// Made once per search, since whether the question asks for sessions is the same for every page.
// It keeps references to the search and its settings, so the search must outlive it.
class Judge {
 public:
  explicit Judge(const Search& search)
      : search_(search),
        settings_(search.config.retrieval),
        wants_sessions_(settings_.query_intent &&
                        query_text::asks_for_past_session(search.query.text)) {}

  void weigh(PageHit& hit, const PageAuthority& authority) const {
    ScoreDetails& details = hit.details;
    double weight = authority.weight;
    if (wants_sessions_) {
      if (authority.session_penalty > 0) {
        // A question about past sessions gives the penalty back and adds the bonus: a weight of
        // 0.7 with a penalty of 0.3 and a bonus of 0.2 becomes 1.2 before it is bounded.
        weight =
            authority.bounded(weight + authority.session_penalty + settings_.session_recall_bonus);
      }
      details.intent = "session_recall";
      details.intent_boost = weight / authority.weight;
    }
    if (const double change = earned(hit); change != 0) weight = authority.bounded(weight + change);
    if (hit.trust == TrustClass::tool_result && tool_result_weight() < 1) {
      // This factor comes after the bound but is at most 1, so it can't lift a weight above the
      // maximum that search_one counts on when it stops reading.
      details.trust_weight = tool_result_weight();
      weight *= tool_result_weight();
    }
    details.fused = details.rrf.sum();
    details.authority = weight;
    hit.rank = -details.fused * weight;
  }

 private:
  // By what led to the page and what became of it. None of it counts unless it is configured.
  double earned(PageHit& hit) const {
    ScoreDetails& details = hit.details;
    double change = 0;
    // Asking for an explanation fills in evidence and confidence but leaves the weight alone. That
    // changes only if belief is configured, and only for the latest version.
    if (settings_.belief_authority_weight > 0 || search_.query.explains) {
      const Micros now = now_micros();
      const auto support = page_evidence::support(search_.db, hit.id, now);
      details.evidence_count = support.evidence;
      details.confidence = confidence(support, now);
      if (settings_.belief_authority_weight > 0 && hit.is_latest) {
        details.belief_factor = settings_.belief_authority_weight * *details.confidence;
        change += *details.belief_factor;
      }
    }
    if (settings_.feedback_demotion > 0 && page_feedback::is_disputed(search_.db, hit.id)) {
      details.feedback_demotion = settings_.feedback_demotion;
      change -= settings_.feedback_demotion;
    }
    if (settings_.query_signal_weight > 0) {
      const double strength =
          query_signals::strength(search_.db, hit.scope, hit.id, search_.query.text);
      if (strength > 0) {
        details.query_signal_boost = settings_.query_signal_weight * strength;
        change += *details.query_signal_boost;
      }
    }
    return change;
  }

  double tool_result_weight() const {
    const double weight = settings_.tool_result_weight;
    // Zero or less becomes 1e-6: with a weight of 0 all such pages would rank equal and lose their
    // order by score. A value that is not finite changes nothing.
    return std::isfinite(weight) ? std::clamp(weight, 1e-6, 1.0) : 1.0;
  }

  const Search& search_;
  const RetrievalSettings& settings_;
  const bool wants_sessions_;
};

// --- From rows to hits ---------------------------------------------------------------------------

void ask_sources(Search& search, PageResults& results) {
  using Clock = std::chrono::steady_clock;
  for (const SearchSource& source : search_sources()) {
    if (!source.is_asked(search)) continue;
    const auto begin = Clock::now();
    source.find(search);
    const std::chrono::duration<double, std::milli> taken = Clock::now() - begin;
    std::optional<double>& time = results.times.*source.time;
    time = time.value_or(0) + taken.count();
    if (std::ranges::count(results.sources, source.name) == 0)
      results.sources.push_back(source.name);
  }
}

PageHit rank(const Judge& judge, db::Connection& db, std::int64_t row_id, ScoreDetails details) {
  static const std::string statement = fmt::format(
      "SELECT id, workspace_id, project_id, path, kind, tier, pinned, trust_class, is_latest,"
      " frontmatter_json, {}, title FROM pages WHERE rowid = ?1",
      pages::replaced("pages"));
  db::Rows rows = db.query(statement, row_id);
  rows.next();
  const db::Row& row = rows.row();
  PageHit hit{.id = row.get<Uuid>(0),
              .scope = {row.get<Uuid>(1), row.get<Uuid>(2)},
              .path = row.get<std::string>(3),
              .title = row.get<std::string>(11),
              .trust = record::parse<TrustClass>(row.get<std::string_view>(7)),
              .is_latest = row.get<bool>(8),
              .is_replaced = row.get<bool>(10),
              .details = std::move(details)};
  judge.weigh(hit, page_authority(hit.path, row.get<std::string_view>(4),
                                  record::parse<Tier>(row.get<std::string_view>(5)),
                                  row.get<bool>(6), hit.is_replaced, json::parse(row.get<std::string_view>(9))));
  return hit;
}

// Hits are large: sorting them themselves took a tenth of the search.
std::vector<PageHit> best_of(std::vector<PageHit>& hits, std::int64_t limit) {
  // Only pointers are sorted and the winners are moved out, so the caller must not use the hits it
  // passed in afterwards. Equal ranks are ordered by path, then id, so the result does not depend
  // on the order of arrival.
  std::vector<PageHit*> sorted;
  for (PageHit& hit : hits) sorted.push_back(&hit);
  std::ranges::sort(sorted, {}, [](const PageHit* hit) {
    return std::tie(hit->rank, hit->path, hit->id);
  });
  std::vector<PageHit> best;
  for (PageHit* hit : sorted | std::views::take(limit)) best.push_back(std::move(*hit));
  return best;
}

// Reading all pages that have some word took as long as finding them. None whose score can't reach the best ones is read.
// Sessions don't count among those: some may yet be left out (join_repeated_sessions).
class Enough {
 public:
  explicit Enough(std::int64_t wanted) : wanted_(static_cast<std::size_t>(wanted)) {}
  void add(double score) {
    // Keeps the highest scores: with 2 wanted, adding 5, 3 and 4 drops the 3 and leaves 4 on top
    // as the score to reach.
    best_.push(score);
    if (best_.size() > wanted_) best_.pop();
  }
  // Nothing is beaten until enough scores are in. An equal score is not beaten, as its path may
  // still put it first. With 0 wanted the heap is empty, so top must not be asked.
  bool is_beaten(double score) const { return best_.size() == wanted_ && (wanted_ == 0 || score < best_.top()); }

 private:
  const std::size_t wanted_;
  std::priority_queue<double, std::vector<double>, std::greater<>> best_{};  // the worst of them on top
};

// How many different words of the question it shows.
std::size_t marked_words(std::string_view snippet) {
  std::set<std::string> words;
  for (std::size_t at = 0; (at = snippet.find(match_begin, at)) != snippet.npos;) {
    ++at;
    words.insert(SearchWord(snippet.substr(at, snippet.find(match_end, at) - at)).text);
  }
  return words.size();
}

// What the page says of the matter, or what was said in its session if that tells more, else what the page is about.
void show(const Search& search, PageHit& hit) {
  static const std::string statement =
      fmt::format("SELECT body, {} FROM pages WHERE id = ?1", pages::snippet_source("pages"));
  db::Rows rows = search.db.query(statement, hit.id);
  rows.next();
  const db::Row& row = rows.row();
  hit.snippet = match_snippet(without_title(row.get<std::string_view>(0), hit.title), search.words);
  for (const std::string& observation : hit.details.observation_ids) {
    const auto said = search.db.one<std::string>("SELECT body FROM observations WHERE id = uuid(?1)", observation);
    std::string snippet = match_snippet(said.value_or(""), search.words);
    // Only strictly more words replace the snippet, so on a tie the page's own text stays.
    if (marked_words(snippet) > marked_words(hit.snippet)) hit.snippet = std::move(snippet);
  }
  if (hit.snippet.empty()) hit.snippet = page_snippet(row.get<std::string_view>(1), hit.title);
}

// Sessions that began with what is asked now only say it again, so the best of them stands for all. What is asked for again
// and again is a chore: a page about it tells more.
void join_repeated_sessions(const Search& search, std::vector<PageHit>& hits) {
  constexpr std::size_t often = 3;
  constexpr double weight_of_chore = 0.5;
  std::map<std::string, std::vector<PageHit*>> by_beginning;
  // Takes only session pages whose title shows at least half of the words asked, such as 2 of 3 or
  // 2 of 4. The key is the title up to " (session ", or all of it where that part is missing.
  for (PageHit& hit : hits)
    if (page_path::session_of(hit.path) &&
        2 * marked_words(match_snippet(hit.title, search.words)) >= search.words.size())
      by_beginning[title_key(std::string_view(hit.title).substr(0, hit.title.rfind(" (session ")))].push_back(&hit);
  // Collected by id, because erase_if moves hits within the vector and the pointers gathered above
  // would then point at others.
  std::unordered_set<Uuid> repeated;
  for (const auto& [beginning, sessions] : by_beginning) {
    PageHit* const best = *std::ranges::min_element(sessions, {}, &PageHit::rank);
    // Ranks are negative, so the factor moves this one toward zero and down the list: -0.04
    // becomes -0.02.
    if (sessions.size() >= often) best->rank *= weight_of_chore;
    for (const PageHit* const session : sessions)
      if (session != best) repeated.insert(session->id);
  }
  std::erase_if(hits, [&](const PageHit& hit) { return repeated.contains(hit.id); });
}

void search_one(db::Connection& db, const std::optional<Scope>& project, const PageQuery& query,
                const Reader& reader, const Config& config, PageResults& results) {
  constexpr double half = 0.5;
  constexpr std::uint32_t first_few = 3;
  Search search(db, project, query, reader, config);
  ask_sources(search, results);
  const bool has_answer = search.has_answer();
  if (!has_answer && !search.has_guess()) return;
  weigh(search);

  // A guess is what lies nearest in meaning.
  std::vector<std::pair<double, std::int64_t>> promising;
  // Without an answer only the 3 nearest by vector are kept; a row that has no vector rank counts
  // as 4 and falls out.
  for (const auto& [row, details] : search.found)
    if (has_answer || details.vector_rank.value_or(first_few + 1) <= first_few)
      promising.emplace_back(details.rrf.sum(), row);
  std::ranges::sort(promising, std::greater());

  const Judge judge(search);
  std::vector<PageHit> hits;
  std::unordered_set<Uuid> worth_reading;
  Enough enough(query.limit);
  for (const auto& [score, row] : promising) {
    // This relies on rows coming with falling scores and on no weight exceeding
    // PageAuthority::most: once one row is beaten, all after it are too. If that maximum were 2
    // and the worst of the best scored 0.06, rows under 0.03 would not be read.
    if (enough.is_beaten(score * PageAuthority::most)) break;
    ScoreDetails& details = search.found[row];
    // These questions come before rank, which takes the details by move.
    const bool has_words = details.fts_rank || details.entity_rank || details.observation_rank;
    results.has_match |= has_words && search.share_in_words() >= half;
    const bool is_worth_reading = search.is_worth_reading(row);
    hits.push_back(rank(judge, db, row, std::move(details)));
    if (is_worth_reading) worth_reading.insert(hits.back().id);
    if (!page_path::session_of(hits.back().path)) enough.add(-hits.back().rank);
  }
  join_repeated_sessions(search, hits);
  std::uint32_t place = 0;
  for (PageHit& hit : best_of(hits, query.limit)) {
    // The first 3 places are shown in any case, later ones only if worth reading. A skipped hit
    // still uses up its place, so the result can be shorter than the limit.
    if (++place > first_few && !worth_reading.contains(hit.id)) continue;
    show(search, hit);
    results.hits.push_back(std::move(hit));
  }
}

}  // namespace

PageResults in_projects(db::Connection& db, const std::vector<Scope>& projects,
                        const PageQuery& query, const Reader& reader, const Config& config) {
  PageResults results;
  for (const Scope& project : projects) search_one(db, project, query, reader, config, results);
  // Each project brings up to limit hits of its own: 3 projects with a limit of 10 may give 30,
  // which are ranked together and cut again.
  results.hits = best_of(results.hits, query.limit);
  return results;
}

PageResults everywhere(db::Connection& db, const PageQuery& query, const Reader& reader,
                       const Config& config) {
  PageResults results;
  search_one(db, std::nullopt, query, reader, config, results);
  return results;
}

}  // namespace page_search
}  // namespace orvane
