// How memory is searched and ranked.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/record.h"

namespace orvane {

// [retrieval]
struct RetrievalSettings {
  bool query_intent = false;
  // Has a use only with query_intent, which starts off.
  double session_recall_bonus = 0.25;
  bool abstract_vectors = false;
  double belief_authority_weight = 0.0;
  bool observation_stream = true;
  double feedback_demotion = 0.0;
  double query_signal_weight = 0.0;
  // Just below 1, so pages made from tool output rank a little lower than others by default.
  double tool_result_weight = 0.85;
  // Unset differs from any number: it means that the configuration sets no limit of its own.
  std::optional<std::uint64_t> default_result_limit;
  std::optional<float> min_relevance;
  bool record_history = false;
  std::optional<std::uint64_t> history_retention_per_session;

  static const record::Table& table();
};

// [search.fts]
struct FtsSettings {
  // The outer optional is what keeps those two cases apart.
  std::optional<std::vector<std::string>> stopwords;  // empty: no filter; unset: the built-in list

  static const record::Table& table();
};

// [search]
struct SearchSettings {
  FtsSettings fts;

  static const record::Table& table();
};

}  // namespace orvane
