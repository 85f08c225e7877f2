/*
 * Turns the scoring details of one search hit, and the timings of a whole search, into values and
 * text for display. score_table makes one row for each ranking source, with a dash where a figure
 * is missing, and search_times joins the sources that have a time into one line. Both format what
 * the search has already returned.
 */
#include "web/pages/score_table.h"

#include <fmt/ranges.h>

namespace orvane::web {
namespace {

// The digits fill the nested precision field: 0.5 with 4 digits prints as 0.5000.
std::string or_dash(std::optional<double> number, int digits) {
  return number ? fmt::format("{:.{}f}", *number, digits) : "—";
}

// A contribution of exactly zero becomes a dash, so a source that added nothing doesn't look like
// a measured figure. Rank and score are independent: graph passes no score but can still show a
// rank.
json::Object source(std::string_view name, const std::optional<std::uint32_t>& rank, std::optional<double> score,
                    double contribution) {
  return {{"name", name},
          {"rank", rank ? fmt::to_string(*rank) : "—"},
          {"score", or_dash(score, 4)},
          {"contribution", or_dash(contribution == 0 ? std::nullopt : std::optional(contribution), 5)}};
}

}  // namespace

json::Object score_table(const Visit& visit, const PageHit& hit, std::size_t position) {
  const ScoreDetails& details = hit.details;
  // These four rows appear even when their source has no rank; observation joins them only when it
  // has one.
  json::Array sources = {source("fts", details.fts_rank, details.fts_score, details.rrf.fts),
                         source("entity", details.entity_rank, details.entity_weight, details.rrf.entity),
                         source("vector", details.vector_rank, details.cosine, details.rrf.vector),
                         source("graph", details.graph_rank, {}, details.rrf.graph)};
  if (details.observation_rank)
    sources.push_back(source("observation", details.observation_rank, {}, details.rrf.observation.value_or(0)));
  // Stays empty without a graph_via. A seed a.md with direction out and edge cites reads "a.md
  // (out, cites)", and without the edge "a.md (out)".
  std::string through;
  if (const auto& via = details.graph_via)
    through = fmt::format("{} ({}{})", via->seed_path, via->direction, via->edge ? ", " + *via->edge : "");
  return {{"summary", visit.text("web-score-summary", {{"position", position},
                                                       {"rank", fmt::format("{:.5f}", hit.rank)},
                                                       {"fused", fmt::format("{:.5f}", details.fused)},
                                                       {"authority", or_dash(details.authority, 4)}})},
          {"rerank", details.rerank_score ? fmt::format("{:.3f}", *details.rerank_score) : ""},
          {"sources", std::move(sources)},
          {"entities", fmt::to_string(fmt::join(details.matched_entities, ", "))},
          {"through", through}};
}

std::string search_times(const PageResults& results, std::optional<double> rerank_ms) {
  const SearchTimes& times = results.times;
  std::vector<std::string> parts;
  // Leaves out a source without a time, so the join makes no empty pieces; a time of 0 is still
  // listed, as 0.00 ms.
  const auto add = [&](std::string_view name, std::optional<double> milliseconds) {
    if (milliseconds) parts.push_back(fmt::format("{} {:.2f} ms", name, *milliseconds));
  };
  add("fts", times.fts_ms);
  add("entity", times.entity_ms);
  add("vector", times.vector_ms);
  add("graph", times.graph_ms);
  add("observation", times.observation_ms);
  add("rerank", rerank_ms);
  return fmt::to_string(fmt::join(parts, " · "));
}

}  // namespace orvane::web
