// Why a page stands where it does among the results of a search.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/record.h"

namespace orvane {

// The page is linked with one that was found.
struct GraphVia {
  std::string seed_path;
  std::string direction;  // "outgoing" from that page, or "incoming"
  std::optional<std::string> edge;

  static const record::Table& table();
};

// What each source adds to a page's score. The best page of a source gets 1/61 at most.
struct Contributions {
  double fts = 0;
  double vector = 0;
  double graph = 0;
  double entity = 0;
  std::optional<double> observation;

  double sum() const { return fts + vector + graph + entity + observation.value_or(0); }

  static const record::Table& table();
};

struct ScoreDetails {
  // Places among what the source found, from 1 on.
  std::optional<std::uint32_t> fts_rank;
  std::optional<double> fts_score;  // lower is better
  std::optional<std::uint32_t> vector_rank;
  std::optional<double> cosine;  // between what the question and the page mean
  std::optional<std::uint32_t> graph_rank;
  std::optional<GraphVia> graph_via;
  std::optional<std::uint32_t> entity_rank;
  std::optional<double> entity_weight;
  std::vector<std::string> matched_entities;
  std::optional<std::uint32_t> observation_rank;
  std::vector<std::string> observation_ids;

  Contributions rrf;
  double fused = 0;

  // What the score is multiplied with, and why.
  std::optional<double> authority;
  std::optional<std::string> intent;
  std::optional<double> intent_boost;
  std::optional<float> rerank_score;  // how well it answers the question, from 0 to 1
  std::optional<std::uint32_t> evidence_count;
  std::optional<double> confidence;
  std::optional<double> belief_factor;
  std::optional<double> feedback_demotion;
  std::optional<double> query_signal_boost;
  std::optional<double> trust_weight;

  static const record::Table& table();
};

}  // namespace orvane
