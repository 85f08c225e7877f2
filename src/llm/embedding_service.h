// Embeddings of services: OpenAI and those that speak like it, Voyage, Google, Copilot.
#pragma once

#include <optional>

#include "base/http_client.h"
#include "base/json.h"
#include "llm/copilot_access.h"
#include "llm/embedder.h"
#include "llm/embedders.h"

namespace orvane::llm {

class EmbeddingService : public Embedder {
 public:
  explicit EmbeddingService(EmbedderConfig config);

  std::vector<float> embed(std::string_view text, Side side, const EmbeddingCall& call) override;

 private:
  struct Question {
    Url url;
    http::Headers headers;
    json::Object body;
  };
  Question question(std::string_view text, Side side, const std::stop_token& stop);
  Question ask_google(std::string text, Side side) const;
  // Waits and asks again where the service is busy and nobody waits for us.
  json::Value answer(std::string_view text, Side side, const EmbeddingCall& call);

  const EmbedderConfig config_;
  std::optional<CopilotAccess> copilot_;
  http::Client http_;
};

}  // namespace orvane::llm
