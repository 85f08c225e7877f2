// How well texts answer a question, judged on this machine by a model that reads both together.
#pragma once

#include <filesystem>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

#include "llm/local/modern_bert.h"
#include "llm/local/tokenizer.h"

namespace orvane {

// May be used by several threads at once; each pair takes one of them.
class LocalReranker {
 public:
  // As for `LocalEmbedder`.
  explicit LocalReranker(const std::filesystem::path& directory);

  // For each text a number from 0 to 1. After a stop request the texts that are left have none.
  std::vector<float> score(std::string_view query, const std::vector<std::string>& texts,
                           std::stop_token stop = {}) const;

 private:
  struct Head {
    Head(const json::Value& config, const local::Weights& weights);

    bool takes_mean;
    bool is_gelu_exact;
    local::Linear dense;
    local::Norm norm;
    local::Linear classifier;
  };
  LocalReranker(const std::filesystem::path& directory, const json::Value& config);
  float score_one(std::string_view query, std::string_view text) const;

  std::size_t most_tokens_;
  local::Tokenizer tokenizer_;
  local::Weights weights_;
  local::ModernBert model_;
  Head head_;
};

}  // namespace orvane
