// What a model finds worth keeping in a part of a long session. Each finding names the observations
// that it rests on; one that names others is invented.
#pragma once

#include <optional>
#include <set>
#include <string>
#include <vector>

#include "base/record.h"

namespace orvane::knowledge {

enum class ExtractionKind { decision, gotcha, rule, procedure, concept_, fact };
const record::Names& names_of(ExtractionKind);

struct Extraction {
  std::vector<std::string> observation_ids;
  ExtractionKind kind = ExtractionKind::fact;
  std::string title;
  std::string summary;
  std::string body_markdown;
  std::vector<std::string> tags;
  std::vector<std::string> entities;
  double confidence = 0;

  // For other models.
  std::string text() const;
  static const record::Table& table();
};

struct Extractions {
  std::vector<Extraction> extractions;
  std::string rationale;
  std::vector<std::string> no_durable_fact_ids;  // seen, and not worth keeping

  static const record::Table& table();

  // What is wrong with the findings, if the model was given these observations.
  std::optional<std::string> invented(const std::set<std::string>& given) const;
  // Whether each observation is accounted for, once.
  bool is_complete(const std::set<std::string>& given) const;
  // What no finding rests on is not worth keeping.
  void complete(const std::set<std::string>& given);
};

}  // namespace orvane::knowledge
