// Judges how well the pages that a search has found answer the question. Words and vectors only say
// that they are about the same.
#pragma once

#include <chrono>
#include <memory>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

#include "base/process_env.h"
#include "core/settings.h"
#include "llm/chains.h"

namespace orvane::llm {

struct RerankCandidate {
  std::string id;
  std::string title;
  std::string text;
};

class Reranker {
 public:
  virtual ~Reranker() = default;

  // As the configuration calls its kind.
  virtual std::string_view name() const = 0;
  virtual std::string_view model() const = 0;
  // For each candidate a number from 0 to 1, or nothing where it was not judged. Throws an
  // LlmError, or Stopped. Any number of threads may ask at once.
  virtual std::vector<std::optional<float>> rerank(std::string_view query,
                                                   const std::vector<RerankCandidate>& candidates,
                                                   const std::stop_token& stop) = 0;
};

// No more are judged in one call.
constexpr std::size_t most_candidates = 30;
// As they are sent: texts that are too long are cut.
std::string shown_query(std::string_view query);
RerankCandidate shown(const RerankCandidate& candidate);

// Counts a call in the status, for rerankers that are no language model: those count by themselves.
class RerankRecord {
 public:
  RerankRecord(ProviderHealth& health, std::size_t input_bytes)
      : health_(health), bytes_(input_bytes) {}
  // Without an error it was a success.
  void end(const LlmError* error = nullptr) const;

 private:
  ProviderHealth& health_;
  const std::size_t bytes_;
  const std::chrono::steady_clock::time_point begin_ = std::chrono::steady_clock::now();
};

// The one that the configuration names; null when it names none. Throws for a setting that can't
// work, and an LlmError where a local model's files are missing or damaged. `models` must outlive
// it.
std::unique_ptr<Reranker> build_reranker(const Config& config, const ProcessEnv& env,
                                         Chains& models);

}  // namespace orvane::llm
