// The reranker at the end of a search: it never makes one worse. Whenever it is busy, slow or
// broken, the search keeps the order that it has.
#pragma once

#include <atomic>
#include <chrono>
#include <memory>

#include "core/sanitize.h"
#include "llm/patience.h"
#include "llm/reranker.h"

namespace orvane::llm {

// Any number of threads may use it.
class Reranking {
 public:
  Reranking(std::unique_ptr<Reranker> reranker, std::chrono::milliseconds timeout,
            Sanitizer sanitizer = {})
      : reranker_(std::move(reranker)), timeout_(timeout), sanitizer_(std::move(sanitizer)) {}

  // One score for each of the first `most_candidates`, or none at all. Never throws.
  std::vector<float> scores(std::string_view query, std::vector<RerankCandidate> candidates,
                            const std::stop_token& stop);

 private:
  std::vector<std::optional<float>> ask(std::string_view query,
                                        const std::vector<RerankCandidate>& candidates,
                                        const std::stop_token& stop);

  const std::unique_ptr<Reranker> reranker_;
  const std::chrono::milliseconds timeout_;
  const Sanitizer sanitizer_;
  Patience patience_;
  std::atomic<int> in_flight_ = 0;
};

}  // namespace orvane::llm
