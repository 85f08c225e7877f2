// What memory_query gives back.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/record.h"
#include "mcp/answer_prompt.h"
#include "store/search/hit.h"

namespace orvane::mcp {

// Something that an agent did or said, where no page tells of it.
struct RawHit {
  std::string id;
  std::string kind;
  std::string title;
  std::string snippet;  // HTML
  double rank;
  std::string created_at;

  static const record::Table& table();
};

// What a language model draws from the hits.
struct Answer {
  std::string text;
  std::vector<std::string> citations;

  static const record::Table& table();
};

struct QueryAnswer {
  std::vector<SearchHit> hits;
  std::optional<std::string> hint;  // why there are none
  std::optional<Answer> answer;
  std::optional<std::string> answer_unavailable;
  std::optional<std::string> relevance_filter_unavailable;
  std::optional<AnswerContext> answer_context;
  std::vector<RawHit> raw_hits;
  std::vector<GlobalHit> global_hits;
  std::vector<SearchHit> global_scope_hits;
  std::optional<std::vector<std::string>> streams_active;
  std::optional<SearchTimes> timings;

  static const record::Table& table();
};

}  // namespace orvane::mcp
