// The reranker of OpenAI's Decisions service: one question with the candidates as its choices, and
// for each the probability that it is the answer.
#pragma once

#include "base/http_client.h"
#include "llm/provider_health.h"
#include "llm/reranker.h"

namespace orvane::llm {

class DecisionsReranker : public Reranker {
 public:
  DecisionsReranker(std::string model, std::string key, ProviderHealth& health,
                    std::string base_url = "https://api.openai.com");

  std::string_view name() const override { return "decisions-choice"; }
  std::string_view model() const override { return model_; }
  std::vector<std::optional<float>> rerank(std::string_view query,
                                           const std::vector<RerankCandidate>& candidates,
                                           const std::stop_token& stop) override;

 private:
  const std::string model_;
  const std::string key_;
  ProviderHealth& health_;
  const std::string base_url_;
  http::Client http_;
};

}  // namespace orvane::llm
