// OpenAI's protocol "Responses", which subscriptions and some gateways speak in place of chat
// completions.
#pragma once

#include <optional>
#include <string>

#include "base/http_client.h"
#include "base/json.h"
#include "core/settings/llm.h"
#include "llm/model.h"

namespace orvane::llm::responses {

// With a schema the answer has to be an object in its strict form. Services differ in the rest: it
// is for the caller to add or to take away.
json::Object request_body(std::string_view model, const Request& request, const json::Value& schema,
                          std::optional<ReasoningEffort> effort);

struct Answer {
  std::string text;
  std::string model;
  std::optional<Usage> usage;
  bool is_refused = false;  // by the model, or by a filter

  Completion as_text() &&;
  // Throws for an answer without a text, and for one that is no JSON.
  JsonCompletion as_json() const;
};

// One object, or events that end with it. Throws an LlmError for an answer that was cut off or has
// failed. `asked` has the model's name for answers that say none, `question` what was sent.
Answer read(const http::Client::Response& response, std::string_view asked,
            std::string_view question);

}  // namespace orvane::llm::responses
