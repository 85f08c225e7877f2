/*
 * Describes the configuration of search and ranking: weights and switches for scoring hits, limits
 * for queries that give none, and the stop words of text search. Each table ties keys to struct
 * members and is built once, on the first call. SearchSettings only wraps FtsSettings, which
 * yields the section [search.fts].
 */
#include "core/settings/retrieval.h"

namespace orvane {

using record::defaulted;
using record::optional;

const record::Table& RetrievalSettings::table() {
  using S = RetrievalSettings;
  // Some texts lean on the entry before them: "they" for session_recall_bonus are the session
  // pages of query_intent, and "that history" is the one of record_history. Keep such pairs
  // together. The optional entries have no number in the header, so an unset limit can be told
  // from a chosen one.
  static const auto table = record::Table::of<S>("RetrievalSettings", {
      defaulted<&S::query_intent>("query_intent")
          .says("Ranks session pages higher when a query asks about earlier sessions."),
      defaulted<&S::session_recall_bonus>("session_recall_bonus")
          .says("How much higher they rank."),
      defaulted<&S::abstract_vectors>("abstract_vectors")
          .says("Also compares the query with the abstracts of pages."),
      defaulted<&S::belief_authority_weight>("belief_authority_weight")
          .says("How much the strength of a belief counts in ranking. 0 is off."),
      defaulted<&S::observation_stream>("observation_stream")
          .says("Also finds session pages through what was observed in their sessions."),
      defaulted<&S::feedback_demotion>("feedback_demotion")
          .says("How far a page sinks that was called stale or wrong. 0 is off."),
      defaulted<&S::query_signal_weight>("query_signal_weight")
          .says("How much it counts that a page helped with a similar query before. 0 is off."),
      defaulted<&S::tool_result_weight>("tool_result_weight")
          .says("Weight of pages made from the output of tools, from 0 to 1. 1 ranks them like "
                "others."),
      optional<&S::default_result_limit>("default_result_limit")
          .says("How many hits a query gives when it does not say, from 1 to 100."),
      optional<&S::min_relevance>("min_relevance")
          .says("Lowest relevance of a hit when a query does not say, from 0 to 1. Needs a "
                "reranker."),
      defaulted<&S::record_history>("record_history")
          .says("Keeps a history of queries for each session."),
      optional<&S::history_retention_per_session>("history_retention_per_session")
          .says("How many queries that history holds."),
  });
  return table;
}

const record::Table& FtsSettings::table() {
  using S = FtsSettings;
  // Three cases have to stay apart: unset takes the built-in list, an empty list filters nothing,
  // and a filled list replaces the built-in one instead of adding to it. A plain vector could not
  // tell the first two apart.
  static const auto table = record::Table::of<S>("FtsSettings", {
      optional<&S::stopwords>("stopwords")
          .says("Words that a plain query does without, in place of the built-in English ones. An "
                "empty list keeps every word."),
  });
  return table;
}

const record::Table& SearchSettings::table() {
  using S = SearchSettings;
  // No text is given here, because the key inside the nested section explains itself.
  static const auto table = record::Table::of<S>("SearchSettings", {defaulted<&S::fts>("fts")});
  return table;
}

}  // namespace orvane
