#include "store/search/score_details.h"

namespace orvane {

using record::optional;
using record::required;

const record::Table& GraphVia::table() {
  static const auto table = record::Table::of<GraphVia>("GraphVia", {
      required<&GraphVia::seed_path>("seed_path"),
      required<&GraphVia::direction>("direction"),
      optional<&GraphVia::edge>("edge").left_out(),
  });
  return table;
}

const record::Table& Contributions::table() {
  using C = Contributions;
  static const auto table = record::Table::of<C>("RrfContributions", {
      required<&C::fts>("fts"),
      required<&C::vector>("vector"),
      required<&C::graph>("graph"),
      required<&C::entity>("entity"),
      optional<&C::observation>("observation").left_out(),
  });
  return table;
}

const record::Table& ScoreDetails::table() {
  using S = ScoreDetails;
  static const auto table = record::Table::of<S>("ScoreDetails", {
      optional<&S::fts_rank>("fts_rank").left_out(),
      optional<&S::fts_score>("fts_score").left_out(),
      optional<&S::vector_rank>("vector_rank").left_out(),
      optional<&S::cosine>("cosine").left_out(),
      optional<&S::graph_rank>("graph_rank").left_out(),
      optional<&S::graph_via>("graph_via").left_out(),
      optional<&S::entity_rank>("entity_rank").left_out(),
      optional<&S::entity_weight>("entity_weight").left_out(),
      record::defaulted<&S::matched_entities>("matched_entities").left_out(),
      optional<&S::observation_rank>("observation_rank").left_out(),
      record::defaulted<&S::observation_ids>("observation_ids").left_out(),
      required<&S::rrf>("rrf"),
      required<&S::fused>("fused"),
      optional<&S::authority>("authority").left_out(),
      optional<&S::intent>("intent").left_out(),
      optional<&S::intent_boost>("intent_boost").left_out(),
      optional<&S::rerank_score>("rerank_score").left_out(),
      optional<&S::evidence_count>("evidence_count").left_out(),
      optional<&S::confidence>("confidence").left_out(),
      optional<&S::belief_factor>("belief_factor").left_out(),
      optional<&S::feedback_demotion>("feedback_demotion").left_out(),
      optional<&S::query_signal_boost>("query_signal_boost").left_out(),
      optional<&S::trust_weight>("trust_weight").left_out(),
  });
  return table;
}

}  // namespace orvane
