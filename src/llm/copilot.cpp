#include "llm/copilot.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/log.h"
#include "llm/exchange.h"
#include "llm/model_rules.h"
#include "llm/schema_forms.h"
#include "llm/token_request.h"

namespace orvane::llm {
namespace {

constexpr log::Target log_copilot{"orvane_llm::copilot"};

using Kind = LlmError::Kind;

struct CopilotModel {
  std::string id;
  std::vector<std::string> endpoints;

  static const record::Table& table() {
    static const auto table = record::Table::of<CopilotModel>(
        "CopilotModel", {
                            record::required<&CopilotModel::id>("id"),
                            record::defaulted<&CopilotModel::endpoints>("supported_endpoints"),
                        });
    return table;
  }
};

struct CopilotModels {
  std::vector<CopilotModel> data;

  static const record::Table& table() {
    static const auto table = record::Table::of<CopilotModels>(
        "CopilotModels", {
                             record::required<&CopilotModels::data>("data"),
                         });
    return table;
  }
};

}  // namespace

Copilot::Copilot(ProviderConfig config)
    : config_(std::move(config)),
      access_(config_),
      spare_members_{"max_tokens", "temperature", "max_output_tokens", "reasoning"} {}

bool Copilot::needs_responses(const std::stop_token& stop) {
  const auto guard = lock_unless_stopped(lock_, stop);
  if (needs_responses_) return *needs_responses_;
  CopilotAccess::Request request = access_.request("/models", stop);
  log_copilot.debug("GET copilot model capabilities", {{"model", config_.model}});
  CopilotModels models;
  try {
    models = read_answer<CopilotModels>(exchange(http_, {.url = std::move(request.url),
                                                         .headers = std::move(request.headers),
                                                         .timeout = config_.timeout,
                                                         .stop = stop}));
  } catch (const LlmError& error) {
    if (error.kind() != Kind::provider) throw;
    log_copilot.debug("copilot model metadata unavailable; using chat completions",
                      {{"status", error.status().value_or(0)}, {"model", config_.model}});
    return false;
  }
  const auto found = std::ranges::find(models.data, config_.model, &CopilotModel::id);
  if (found == models.data.end()) {
    log_copilot.warn("copilot model not found in /models catalogue; using chat completions",
                     {{"model", config_.model}});
    needs_responses_ = false;
    return false;
  }
  const auto has = [&](std::string_view path) {
    return std::ranges::count(found->endpoints, path) > 0;
  };
  // Older models say nothing of endpoints.
  if (!found->endpoints.empty() && !has("/chat/completions") && !has("/responses"))
    throw LlmError(Kind::unexpected_shape,
                   fmt::format("copilot model {} has no supported completion endpoint; advertised "
                               "endpoints: {}",
                               config_.model, json::write(record::to_json(found->endpoints))));
  needs_responses_ = !has("/chat/completions") && has("/responses");
  return *needs_responses_;
}

http::Client::Response Copilot::post(std::string_view path, const json::Object& body,
                                     const Call& call) {
  CopilotAccess::Request request = access_.request(path, call.stop);
  log_copilot.debug("POST copilot", {{"url", redact_url(request.url.text())}});
  return post_json(http_, request.url, std::move(request.headers), body, config_.timeout,
                   call.stop);
}

ChatAnswer Copilot::chat(const Request& request, const json::Value& schema, const Call& call) {
  json::Array messages;
  if (request.system) messages.push_back({{"role", "system"}, {"content", *request.system}});
  for (const Message& message : request.messages)
    messages.push_back({{"role", record::name(message.role)}, {"content", message.text}});
  json::Object body{{"model", config_.model}, {"messages", std::move(messages)}};
  const OpenAiRules rules = openai_rules(config_.model, std::nullopt);
  body["max_tokens"] = request.max_tokens;
  if (request.temperature && rules.takes_temperature)
    body["temperature"] = record::to_json(*request.temperature);
  body["stream"] = false;
  if (!schema.is_null())
    body["response_format"] = {
        {"type", "json_schema"},
        {"json_schema", {{"name", "Result"}, {"schema", strict_schema(schema)}, {"strict", true}}}};
  return spare_members_.ask(std::move(body), [&](const json::Object& sent) {
    return chat_answer(json_of(post("/chat/completions", sent, call)), config_.model);
  });
}

responses::Answer Copilot::respond(const Request& request, const json::Value& schema,
                                   const Call& call) {
  return spare_members_.ask(
      responses::request_body(config_.model, request, schema, config_.reasoning_effort),
      [&](const json::Object& sent) {
        return responses::read(post("/responses", sent, call), config_.model, json::write(sent));
      });
}

Completion Copilot::complete(const Request& request, const Call& call) {
  if (needs_responses(call.stop)) return respond(request, {}, call).as_text();
  return completion_of(chat(request, {}, call));
}

JsonCompletion Copilot::complete_json(const Request& request, const json::Value& schema,
                                      const Call& call) {
  if (needs_responses(call.stop)) return respond(request, schema, call).as_json();
  return json_of(chat(request, schema, call));
}

}  // namespace orvane::llm
