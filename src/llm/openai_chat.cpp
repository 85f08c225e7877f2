/*
 * Builds the body and headers of a chat completion, posts them and turns the reply into a text or
 * a JSON value. A question goes from ask() to body_of(), then through spare_members_ to send(),
 * and what comes back goes through chat_answer() into a ChatAnswer. completion_of() hands that on
 * as it is, while json_of() first demands a whole text and then looks for JSON in it. The dialect
 * given at construction decides which members and headers a service gets. The object keeps its key
 * and its spare members from one call to the next, so an earlier refusal can change later
 * requests.
 */
#include "llm/openai_chat.h"

#include <algorithm>

#include "base/log.h"
#include "base/text.h"
#include "core/project_address.h"
#include "llm/answer_text.h"
#include "llm/exchange.h"
#include "llm/model_rules.h"
#include "llm/schema_forms.h"

namespace orvane::llm {
namespace {

constexpr log::Target log_openai{"orvane_llm::openai"};

using record::defaulted;
using record::optional;
using record::required;

// --- The question --------------------------------------------------------------------------------

struct ChatMessage {
  std::string role;
  std::string content;

  static const record::Table& table() {
    static const auto table = record::Table::of<ChatMessage>(
        "ChatMessage", {
                           required<&ChatMessage::role>("role"),
                           required<&ChatMessage::content>("content"),
                       });
    return table;
  }
};

// The union of what the dialects send, so no request fills it whole: body_of() sets one group of
// members for OpenAI's own service and another for compatible ones. What stays unset has to be
// missing from the JSON, not null, because a service may refuse a member by its mere name. That is
// what left_out() is for.
struct ChatRequest {
  std::string model;
  std::vector<ChatMessage> messages;
  std::optional<bool> stream;
  std::optional<std::uint32_t> max_tokens;
  std::optional<std::uint32_t> max_completion_tokens;
  std::optional<float> temperature;
  std::optional<json::Value> response_format;
  std::optional<ReasoningEffort> reasoning_effort;
  std::optional<json::Value> reasoning;
  std::optional<json::Value> chat_template_kwargs;

  static const record::Table& table() {
    using R = ChatRequest;
    static const auto table = record::Table::of<R>(
        "ChatRequest", {
                           required<&R::model>("model"),
                           required<&R::messages>("messages"),
                           optional<&R::stream>("stream").left_out(),
                           optional<&R::max_tokens>("max_tokens").left_out(),
                           optional<&R::max_completion_tokens>("max_completion_tokens").left_out(),
                           optional<&R::temperature>("temperature").left_out(),
                           optional<&R::response_format>("response_format").left_out(),
                           optional<&R::reasoning_effort>("reasoning_effort").left_out(),
                           optional<&R::reasoning>("reasoning").left_out(),
                           optional<&R::chat_template_kwargs>("chat_template_kwargs").left_out(),
                       });
    return table;
  }
};

// The dot before the domain keeps out hosts that merely end in the same letters: for "x.ai",
// "api.x.ai" matches and "notx.ai" doesn't.
bool is_host(const Url& url, std::string_view domain) {
  return url.host == domain || url.host.ends_with("." + std::string(domain));
}
bool is_openrouter(const Url& url) {
  return is_host(url, "openrouter.ai");
}
bool is_xai(const Url& url) {
  return is_host(url, "x.ai");
}

// --- The answer ----------------------------------------------------------------------------------

struct ChatText {
  // Kept as raw JSON since it may be a string, an array of parts, or null beside a refusal;
  // text_of() sorts these out.
  json::Value content;
  std::optional<std::string> refusal;

  static const record::Table& table() {
    static const auto table = record::Table::of<ChatText>(
        "OpenAiMessageResponse", {
                                     defaulted<&ChatText::content>("content"),
                                     optional<&ChatText::refusal>("refusal"),
                                 });
    return table;
  }
};

struct ChatChoice {
  ChatText message;
  std::optional<std::string> finish_reason;

  static const record::Table& table() {
    static const auto table = record::Table::of<ChatChoice>(
        "OpenAiChoice", {
                            required<&ChatChoice::message>("message"),
                            optional<&ChatChoice::finish_reason>("finish_reason"),
                        });
    return table;
  }
};

struct ChatResponse {
  std::vector<ChatChoice> choices;
  std::optional<std::string> model;
  // Raw too, so that odd counts don't cost the user the answer: with "prompt_tokens": -1.5 the
  // text is still read.
  json::Value usage;

  static const record::Table& table() {
    static const auto table = record::Table::of<ChatResponse>(
        "OpenAiResponse", {
                              required<&ChatResponse::choices>("choices"),
                              optional<&ChatResponse::model>("model"),
                              defaulted<&ChatResponse::usage>("usage"),
                          });
    return table;
  }
};

// Some models that think answer in parts, and their thoughts are others.
std::string text_of(const json::Value& content) {
  // Unreachable for arrays and null, which go on below.
  if (content.is_string()) return std::string(content.get_string());
  if (!content.is_null() && !content.is_array())
    throw LlmError(LlmError::Kind::unexpected_shape, "the message's content is no text");
  std::string text;
  if (content.is_array())
    for (const json::Value& part : content.get_array())
      if (json::text_of(part, "type") == "text") text += json::text_of(part, "text");
  return text;
}

// Gateways that have begun their answer can't change its status when the model behind them fails.
// They tell of it in the answer.
std::optional<int> late_error(const json::Value& answer) {
  // An "error" that is null or stands beside "choices" doesn't count, since there is an answer to
  // read then.
  const json::Value* const error = json::find(answer, "error");
  if (!error || error->is_null() || json::find(answer, "choices")) return std::nullopt;
  const json::Value* const code = json::find(*error, "code");
  const std::int64_t status = code && code->is_int64() ? code->get_int64() : 0;
  // An integer code from 400 to 599 is taken as the status, so 402 stays 402. A code that is
  // missing, a string or out of that range, such as 200, becomes 502.
  return status >= 400 && status < 600 ? static_cast<int>(status) : 502;
}

}  // namespace

// The order of the checks matters: a cut-off answer throws even if it has text, because half an
// object could pass for a whole one. A refusal counts only when the text is blank. The reference
// points into this ChatAnswer and must not outlive it.
const std::string& ChatAnswer::whole_text() const {
  // Services differ in how they write the reason, so "LENGTH" is read like "length".
  const std::string reason = text::ascii_lower(text::trim(finish_reason));
  if (reason == "length" || reason == "max_tokens")
    throw LlmError(LlmError::Kind::truncated_response, model);
  if (!text::is_blank(text)) return text;
  if (is_refused) throw LlmError(LlmError::Kind::unexpected_shape, "the model refused to answer");
  throw LlmError(LlmError::Kind::empty_content, model);
}

// Reads only the first choice. It doesn't throw for an answer without choices or text, but leaves
// that to whole_text().
ChatAnswer chat_answer(const json::Value& response, std::string_view asked) {
  ChatResponse read = read_answer<ChatResponse>(response);
  ChatAnswer answer{.text = {},
                    .model = read.model.value_or("").empty() ? std::string(asked) : *read.model};
  // Comes before the return for missing choices, so that the usage is kept for an empty answer
  // too.
  answer.usage = usage_in(read.usage, "prompt_tokens", "completion_tokens");
  if (read.choices.empty()) return answer;
  ChatChoice& first = read.choices.front();
  answer.text = text_of(first.message.content);
  answer.finish_reason = std::move(first.finish_reason).value_or("");
  // A refusal that is present counts even if it is empty. The comparison has to use
  // answer.finish_reason, as the one in `first` has been moved from.
  answer.is_refused = first.message.refusal || answer.finish_reason == "content_filter";
  return answer;
}

// Doesn't go through whole_text(), so an empty or cut-off text is passed on without an error.
Completion completion_of(ChatAnswer answer) {
  return {std::move(answer.text), std::move(answer.model), answer.usage};
}

// What parses at once is returned whatever its type, so "[1]" gives an array and a caller that
// needs an object must check. Only when parsing fails is the text cleaned and searched for an
// object.
JsonCompletion json_of(const ChatAnswer& answer) {
  // Stands outside the try: errors for cut-off, refused or empty answers go straight to the
  // caller.
  const std::string& text = answer.whole_text();
  try {
    return {json::parse(text::trim(text)), answer.usage};
  } catch (const json::ParseError& error) {
    // A server that knows nothing of schemas lets its model write around the object, and that is
    // paid for.
    const std::string clean = clean_answer(text);
    if (json::Value whole = json::parse_or_null(clean); whole.is_object())
      return {std::move(whole), answer.usage};
    // Finds an object with words around it, as in `It is {"a":1}.`
    if (auto object = find_object(clean)) return {*std::move(object), answer.usage};
    refuse_answer(error);
  }
}

// --- The exchange --------------------------------------------------------------------------------

OpenAiChat::OpenAiChat(ProviderConfig config, Dialect dialect)
    : config_(std::move(config)),
      dialect_(dialect),
      url_(
          api_url(config_.base_url.value_or(std::string(dialect.default_url)), "chat/completions")),
      key_(config_),
      spare_members_{"max_tokens", "max_completion_tokens", "temperature", "reasoning_effort",
                     "reasoning",  "chat_template_kwargs"} {}

// A null response_format means that plain text is wanted.
json::Object OpenAiChat::body_of(const Request& request, const json::Value& response_format) const {
  ChatRequest body{.model = config_.model};
  if (request.system) body.messages.push_back({"system", *request.system});
  for (const Message& message : request.messages)
    body.messages.push_back({std::string(record::name(message.role)), message.text});
  if (!response_format.is_null()) body.response_format = response_format;

  // Efforts that rank above max are sent as max, whichever service is asked.
  auto effort = config_.reasoning_effort;
  if (effort) effort = std::min(*effort, ReasoningEffort::max);
  if (!dialect_.is_compatible) {
    // OpenAI's own service is strict about members, so the model's name and the effort decide
    // which of them are sent and under which name the token limit goes.
    const OpenAiRules rules = openai_rules(config_.model, effort);
    // The smaller of the wish and the model's limit: 8000 asked with a limit of 4096 sends 4096,
    // and without a limit 8000.
    const std::uint32_t most =
        std::min(request.max_tokens, rules.most_tokens.value_or(request.max_tokens));
    (rules.uses_completion_tokens ? body.max_completion_tokens : body.max_tokens) = most;
    if (rules.takes_temperature) body.temperature = request.temperature;
    body.reasoning_effort = rules.effort;
    // The members below are for compatible services only.
    return record::to_json(body).as_object();
  }

  // No rules by model name here; what such a service refuses by name is left to spare_members_.
  body.max_tokens = request.max_tokens;
  body.temperature = request.temperature;
  body.stream = config_.compat_stream;
  if (config_.compat_disable_thinking)
    body.chat_template_kwargs = json::Object{{"enable_thinking", false}};
  // This service takes the effort inside an object, so reasoning_effort stays unset. The thoughts
  // are excluded from the answer.
  if (effort && is_openrouter(url_)) {
    body.reasoning = json::Object{{"effort", record::name(*effort)}, {"exclude", true}};
  } else {
    // Narrows the range at both ends: max becomes xhigh, and what ranks below low becomes low.
    if (effort && is_xai(url_))
      effort = std::clamp(*effort, ReasoningEffort::low, ReasoningEffort::xhigh);
    body.reasoning_effort = effort;
  }
  return record::to_json(body).as_object();
}

// A session header replaces the request id and the metadata; without one, the dialect must ask for
// the id, and the user's setting for the metadata on top.
http::Headers OpenAiChat::headers_for(const Call& call) const {
  http::Headers headers = config_.headers;
  if (is_openrouter(url_)) {  // lists by these which programs use it
    headers.set("http-referer", project_repository);
    headers.set("x-title", "orvane");
  }
  const std::string id = call.id.text();
  if (!dialect_.session_header.empty()) {
    headers.set(dialect_.session_header, id);
    return headers;
  }
  if (!dialect_.tells_about_call) return headers;
  headers.set("x-request-id", id);
  if (!config_.request_metadata_headers) return headers;
  // Matched with metadata_headers by position, so the two lists must keep the same order and
  // length.
  const std::optional<std::string> values[] = {std::string(record::name(call.workload)),
                                               call.scope.workspace, call.scope.project,
                                               call.scope.user};
  // A value that is unset or can't stand in a header is skipped, and the call goes on without it.
  for (std::size_t i = 0; i < std::size(values); ++i)
    if (values[i] && http::is_header_value(*values[i]))
      headers.set(metadata_headers[i], *values[i]);
  return headers;
}

// Makes at most two attempts, the second only after a 401 and only if the key source has another
// key to offer.
json::Value OpenAiChat::send(const json::Object& body, const Call& call) {
  log_openai.debug("POST openai", {{"url", redact_url(url_.text())}});
  const auto send_with = [&](const std::string& key) {
    // Built anew for each attempt, but from the same call, so both attempts carry the same id.
    http::Headers headers = headers_for(call);
    headers.set("authorization", "Bearer " + key);
    http::Client::Response response =
        post_json(http_, url_, headers, body, config_.timeout, call.stop);
    json::Value answer = json_of(response);
    if (const auto status = late_error(answer)) {
      // Replaces the status of the HTTP reply, so that refusal() sees the failure behind the
      // gateway and not a success.
      response.status = *status;
      throw refusal(response, json::write(body), headers);
    }
    return answer;
  };
  const std::string key = key_.get();
  try {
    return send_with(key);
  } catch (const LlmError& error) {
    if (error.status() != 401) throw;
    // Is told which key was refused, since the file may hold a newer one by now. Without one, the
    // first error goes on to the caller.
    const auto renewed = key_.renewed(key);
    if (!renewed) throw;
    // Runs inside the handler, so a second 401 isn't caught here and can't start a loop.
    return send_with(*renewed);
  }
}

ChatAnswer OpenAiChat::ask(const Request& request, const Call& call,
                           const json::Value& response_format) {
  // The lambda may run more than once for one question: after a refusal that names a spare member,
  // the body is sent again without it.
  return spare_members_.ask(body_of(request, response_format), [&](const json::Object& body) {
    return chat_answer(send(body, call), config_.model);
  });
}

JsonCompletion OpenAiChat::ask_by_schema(const Request& request, const json::Value& schema,
                                         const Call& call) {
  // "strict" is set for every schema, which is why callers pass theirs through strict_schema()
  // first.
  const json::Object format{
      {"type", "json_schema"},
      {"json_schema", {{"name", "Result"}, {"schema", schema}, {"strict", true}}}};
  return json_of(ask(request, call, format));
}

// --- The provider --------------------------------------------------------------------------------

OpenAi::OpenAi(ProviderConfig config) : chat_(std::move(config), {}) {}

Completion OpenAi::complete(const Request& request, const Call& call) {
  return completion_of(chat_.ask(request, call));
}

// There is no second try in words here, unlike in OpenAiCompat: a failure reaches the caller.
JsonCompletion OpenAi::complete_json(const Request& request, const json::Value& schema,
                                     const Call& call) {
  return chat_.ask_by_schema(request, strict_schema(schema), call);
}

}  // namespace orvane::llm
