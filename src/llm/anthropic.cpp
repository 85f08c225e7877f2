/*
 * Puts questions to the Messages API and turns its answers into completions. Both public methods
 * go through `ask`, which builds the body by the rules for the model, sends it and gathers text,
 * tool input and usage from the answer's blocks. For JSON the schema is offered as the input of a
 * tool; where the model cannot be forced to call it, an object in the plain text is accepted
 * instead.
 */
#include "llm/anthropic.h"

#include "base/log.h"
#include "llm/answer_text.h"
#include "llm/exchange.h"
#include "llm/model_rules.h"

namespace orvane::llm {
namespace {

constexpr log::Target log_anthropic{"orvane_llm::anthropic"};
constexpr std::string_view default_url = "https://api.anthropic.com";
constexpr std::string_view result_tool = "result";

using Kind = LlmError::Kind;

struct AnthropicResponse {
  std::string model;
  std::vector<json::Value> content;  // blocks of more kinds than we know
  std::optional<std::string> stop_reason;
  json::Value usage;

  static const record::Table& table() {
    using R = AnthropicResponse;
    static const auto table = record::Table::of<R>(
        "AnthropicResponse", {
                                 record::required<&R::model>("model"),
                                 record::required<&R::content>("content"),
                                 record::optional<&R::stop_reason>("stop_reason"),
                                 record::defaulted<&R::usage>("usage"),
                             });
    return table;
  }
};

json::Array messages_of(const Request& request) {
  json::Array messages;
  for (const Message& message : request.messages)
    messages.push_back({{"role", record::name(message.role)}, {"content", message.text}});
  return messages;
}

}  // namespace

// What `ask` hands to both public methods: `complete` takes the text, `complete_json` judges the
// stop reason first and then prefers the tool's input.
struct Anthropic::Answer {
  std::string model;
  std::string text;    // of all blocks that have one
  json::Value result;  // of the tool; null when it was not called
  std::string stop_reason;
  std::optional<Usage> usage;
  // Taken from the model's rules even when no tool was sent; only `complete_json` reads it.
  bool was_forced;
};

// `config_` is declared first and so is initialised first. The others must read it and not the
// parameter, which has been moved from by then.
Anthropic::Anthropic(ProviderConfig config)
    : config_(std::move(config)),
      url_(api_url(config_.base_url.value_or(std::string(default_url)), "messages")),
      key_(config_),
      spare_members_{"temperature", "thinking", "output_config"} {}

// A null `schema` means a plain text answer: no tool is sent then.
Anthropic::Answer Anthropic::ask(const Request& request, const json::Value& schema,
                                 const Call& call) {
  const ClaudeRules rules = claude_rules(config_.model, config_.reasoning_effort);
  json::Object body{{"model", config_.model}, {"max_tokens", request.max_tokens}};
  if (request.system) body["system"] = *request.system;
  body["messages"] = messages_of(request);
  // A temperature is dropped without an error when the model's rules do not take one.
  if (request.temperature && rules.takes_temperature)
    body["temperature"] = record::to_json(*request.temperature);
  if (!schema.is_null()) {
    std::string description = "Emit the structured result.";
    // Without `tool_choice` these words are all that asks the model to use the tool.
    if (!rules.can_be_forced) description += " Call this tool once instead of replying in text.";
    body["tools"] = json::Array{json::Object{
        {"name", result_tool}, {"description", description}, {"input_schema", schema}}};
    if (rules.can_be_forced) body["tool_choice"] = {{"type", "tool"}, {"name", result_tool}};
  }
  if (rules.effort) body["output_config"] = {{"effort", record::name(*rules.effort)}};
  if (!rules.thinking.empty()) body["thinking"] = {{"type", rules.thinking}};

  http::Headers headers = config_.headers;
  headers.set("anthropic-version", "2023-06-01");
  // Both kinds get their secret from `key_`, which throws when there is none, so nothing is sent
  // without one.
  if (config_.kind == ProviderKind::anthropic_oauth) {
    headers.set("authorization", "Bearer " + key_.get());
    headers.set("anthropic-beta", "oauth-2025-04-20");
  } else {
    headers.set("x-api-key", key_.get());
  }
  log_anthropic.debug("POST anthropic", {{"url", redact_url(url_.text())}});
  // The body is moved away here, so the lambda has to post the object that it is given, `sent`.
  auto response = read_answer<AnthropicResponse>(
      spare_members_.ask(std::move(body), [&](const json::Object& sent) {
        return post_json(http_, url_, headers, sent, config_.timeout, call.stop);
      }));

  std::string text;
  json::Value result;
  // A flag and not a test for empty text, so that an empty first block still counts: "" and "b"
  // give "\nb".
  bool has_text = false;
  for (const json::Value& block : response.content) {
    const std::string_view type = json::text_of(block, "type");
    if (type == "text") {
      text += (has_text ? "\n" : "") + std::string(json::text_of(block, "text"));
      has_text = true;
    }
    const json::Value* input = type == "tool_use" ? json::find(block, "input") : nullptr;
    // The first tool call with an input that is not null wins; later ones are ignored.
    if (input && result.is_null()) result = *input;
  }
  const auto usage = usage_in(response.usage, "input_tokens", "output_tokens");
  return {std::move(response.model),         std::move(text), std::move(result),
          response.stop_reason.value_or(""), usage,           rules.can_be_forced};
}

Completion Anthropic::complete(const Request& request, const Call& call) {
  // The empty schema is null, which keeps the tool out of the request.
  Answer answer = ask(request, {}, call);
  return {std::move(answer.text), std::move(answer.model), answer.usage};
}

JsonCompletion Anthropic::complete_json(const Request& request, const json::Value& schema,
                                        const Call& call) {
  // The stop reason comes before the result, because a tool call that was cut short may still
  // carry an input, and that must not pass for a whole answer.
  const Answer answer = ask(request, schema, call);
  if (answer.stop_reason == "max_tokens" || answer.stop_reason == "model_context_window_exceeded")
    throw LlmError(Kind::truncated_response, config_.model);
  if (answer.stop_reason == "refusal")
    throw LlmError(Kind::unexpected_shape, "the model refused to answer");
  if (answer.stop_reason == "schema_enforcement_failed")
    throw LlmError(Kind::unexpected_shape, "the model's answer did not keep to the schema");
  if (!answer.result.is_null()) return {answer.result, answer.usage};
  // A tool that was only offered may be passed over for an answer in words.
  if (!answer.was_forced) {
    // Reasoning and fences go first, since braces within the reasoning could be taken for the
    // answer. With no object, or a broken one, control reaches the same error as a missing tool
    // call.
    try {
      if (auto object = find_object(clean_answer(answer.text)))
        return {*std::move(object), answer.usage};
    } catch (const LlmError&) {
      // What looked like an object is none.
    }
  }
  throw LlmError(Kind::unexpected_shape, "anthropic response had no tool_use block");
}

}  // namespace orvane::llm
