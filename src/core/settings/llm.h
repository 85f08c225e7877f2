// Language models: further providers, and what is asked of them.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/record.h"

namespace orvane {

enum class ReasoningEffort { none, minimal, low, medium, high, xhigh, max, ultra, persistent };
const record::Names& names_of(ReasoningEffort);

// [[llm_fallbacks]] and [[llm.<task>.fallbacks]]: a provider that is tried when those before it
// fail.
struct FallbackProfile {
  std::string provider;
  std::string model;
  std::optional<std::string> base_url;
  std::optional<std::string> api_key_env;
  std::vector<std::string> headers;

  static const record::Table& table();
};

// [llm.<task>]: the provider of one task.
struct TaskLlmSettings {
  std::string provider;
  std::optional<std::string> model;
  std::optional<std::string> base_url;
  std::optional<std::string> api_key_env;
  std::vector<std::string> headers;
  std::vector<FallbackProfile> fallbacks;

  static const record::Table& table();
};

// [consolidation]
struct ConsolidationSettings {
  bool verbatim_residue = false;
  std::uint64_t max_input_tokens = 100'000;
  std::uint32_t max_output_tokens = 32'000;
  std::uint64_t chunk_input_tokens = 0;
  double input_token_safety_margin = 0.8;
  std::optional<std::string> output_language;

  static const record::Table& table();
};

// [query_answer]
struct QueryAnswerSettings {
  std::optional<std::uint64_t> max_context_tokens;

  static const record::Table& table();
};

}  // namespace orvane
