/*
 * Chooses once, at construction, which protocol class talks to the service; OpenCode then passes
 * each request on to it. The address is tidied first, because the choice rests on its path as well
 * as on the model's name. Responses, defined here, builds, sends and reads its requests itself,
 * while Anthropic and OpenAiCompat are handed the finished config.
 */
#include "llm/opencode.h"

#include "base/log.h"
#include "base/text.h"
#include "llm/anthropic.h"
#include "llm/exchange.h"
#include "llm/model_rules.h"
#include "llm/openai_compat.h"
#include "llm/responses.h"

namespace orvane::llm {
namespace {

constexpr log::Target log_opencode{"orvane_llm::opencode"};
constexpr std::string_view session_header = "x-opencode-session";

class Responses : public Model {
 public:
  // `config_` has to be declared before `url_` and `key_`: both are built from it, and members are
  // initialised in the order of their declaration. `base_url` must be set, which speaker_for sees
  // to.
  explicit Responses(ProviderConfig config)
      : config_(std::move(config)),
        url_(api_url(*config_.base_url, "responses")),
        key_(config_),
        spare_members_{"max_output_tokens", "reasoning"} {}

  std::string_view name() const override { return "opencode"; }
  std::string_view model() const override { return config_.model; }
  Completion complete(const Request& request, const Call& call) override {
    return ask(request, {}, call).as_text();
  }
  JsonCompletion complete_json(const Request& request, const json::Value& schema,
                               const Call& call) override {
    return ask(request, schema, call).as_json();
  }

 private:
  responses::Answer ask(const Request& request, const json::Value& schema, const Call& call) {
    json::Object body =
        responses::request_body(config_.model, request, schema, config_.reasoning_effort);
    body.stable_erase("temperature");
    http::Headers headers = config_.headers;
    headers.set("authorization", "Bearer " + key_.get());
    headers.set(session_header, call.id.text());
    log_opencode.debug("POST opencode responses", {{"url", redact_url(url_.text())}});
    // The lambda posts and reports `sent`, the body it is given, as `body` has been moved from by
    // then.
    return spare_members_.ask(std::move(body), [&](const json::Object& sent) {
      return responses::read(post_json(http_, url_, headers, sent, config_.timeout, call.stop),
                             config_.model, json::write(sent));
    });
  }

  const ProviderConfig config_;
  const Url url_;
  ApiKey key_;
  SpareMembers spare_members_;
  http::Client http_;
};

std::unique_ptr<Model> speaker_for(ProviderConfig config) {
  // People copy the address of a single protocol, too.
  Url url = parsed_url(config.base_url.value_or("https://opencode.ai/zen/go/v1"));
  while (url.path.ends_with('/')) url.path.pop_back();
  // Trailing slashes went first, or `/v1/messages/` would match none of these.
  // `/zen/go/v1/messages` becomes `/zen/go/v1`, which the check for the plan below then
  // recognises.
  for (const std::string_view end : {"/chat/completions", "/responses", "/messages"})
    if (url.path.ends_with(end)) {
      url.path = url.path.substr(0, url.path.size() - end.size());
      break;
    }
  const bool is_go_plan = url.path.ends_with("/zen/go/v1") || url.path.ends_with("/zen/go");
  config.base_url = url.text();
  switch (opencode_protocol(config.model, is_go_plan)) {
    case OpenCodeProtocol::responses:
      return std::make_unique<Responses>(std::move(config));
    case OpenCodeProtocol::messages:
      config.reasoning_effort.reset();
      // Made once, so all requests of this speaker share the id. Responses sends that of each call
      // instead.
      config.headers.set(session_header, Uuid::generate().text());
      return std::make_unique<Anthropic>(std::move(config));
    case OpenCodeProtocol::chat:
      break;
  }
  return std::make_unique<OpenAiCompat>(std::move(config), session_header);
}

}  // namespace

OpenCode::OpenCode(ProviderConfig config) : speaker_(speaker_for(std::move(config))) {}

}  // namespace orvane::llm
