// The provider `openai-compat`: whatever speaks OpenAI's chat completions, from a gateway to a
// model on the user's own machine.
#pragma once

#include <atomic>

#include "llm/openai_chat.h"

namespace orvane::llm {

class OpenAiCompat : public Model {
 public:
  // Throws an LlmError for settings that can't work. With the header it tells the service which
  // call a request belongs to, and nothing else of it.
  explicit OpenAiCompat(ProviderConfig config, std::string_view session_header = {});

  std::string_view name() const override { return "openai-compat"; }
  std::string_view model() const override { return chat_.config().model; }
  Completion complete(const Request& request, const Call& call) override;
  // First by a schema that the service has to keep to. Many can't: those are asked for JSON in
  // plain words.
  JsonCompletion complete_json(const Request& request, const json::Value& schema,
                               const Call& call) override;

 private:
  // Nothing where the service can't. `is_wasted`: it has answered, and that was paid for.
  std::optional<JsonCompletion> by_schema(const Request& request, const json::Value& schema,
                                          const Call& call, bool& is_wasted);
  JsonCompletion in_words(Request request, const json::Value& schema, const Call& call);

  OpenAiChat chat_;
  std::atomic<int> wasted_ = 0;  // answers by a schema, in a row, where plain words helped
};

// A service that knows no schemas for answers, by how it refuses one.
bool refuses_schemas(const LlmError& error);

}  // namespace orvane::llm
