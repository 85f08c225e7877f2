/*
 * Searches pages and, where there is a reranker, puts the hits in the order of its scores. The
 * query is first extended by meaning, then the store is read, then the hits are judged and cut to
 * the caller's limit. Both models are asked outside of the read.
 */
#include "knowledge/ranked_search.h"

#include <algorithm>
#include <chrono>

#include "core/match_snippet.h"
#include "knowledge/meaning.h"
#include "llm/reranking.h"

namespace orvane::knowledge {

std::size_t judge(std::vector<PageHit>& hits, std::string_view question, llm::Reranking& reranking,
                  const std::stop_token& stop) {
  std::vector<llm::RerankCandidate> candidates;
  for (const PageHit& hit : hits) {
    std::string text = hit.snippet;
    // The marks around matches are for display; the reranker gets the text without them.
    std::erase_if(text, [](char c) { return c == match_begin || c == match_end; });
    candidates.push_back({hit.id.text(), hit.title, std::move(text)});
  }
  const std::vector<float> scores = reranking.scores(question, std::move(candidates), stop);
  for (std::size_t i = 0; i < scores.size(); ++i) hits[i].details.rerank_score = scores[i];
  // Sorts only the hits that got a score above, highest first, and equal scores keep the search's
  // order. With 3 scores for 5 hits, the last two stay where they are.
  std::stable_sort(hits.begin(), hits.begin() + std::ssize(scores), [](const PageHit& a, const PageHit& b) {
    return *a.details.rerank_score > *b.details.rerank_score;
  });
  return scores.size();
}

Ranker::Ranked Ranker::search(const std::vector<Scope>& projects, PageQuery query, const Reader& reader,
                              const std::stop_token& stop) const {
  if (meaning) meaning->add_to(query, stop);
  const auto limit = static_cast<std::size_t>(query.limit);
  // Reads beyond the caller's limit, so that the reranker can lift a hit that would have been cut
  // off.
  if (reranking) query.limit = std::max<std::int64_t>(query.limit, llm::most_candidates);
  Ranked found{store.read(
      [&](db::Connection& db) { return page_search::in_projects(db, projects, query, reader, config); })};
  if (reranking) {
    const auto begin = std::chrono::steady_clock::now();
    judge(found.hits, query.text, *reranking, stop);
    found.rerank_ms = std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - begin).count();
  }
  if (found.hits.size() > limit) found.hits.resize(limit);
  return found;
}

}  // namespace orvane::knowledge
