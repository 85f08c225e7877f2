/*
 * Writes requests in the Responses protocol and reads what comes back, be it one JSON object or a
 * stream of events, into the same Answer. read() tells the two forms apart. A stream goes through
 * Events, which gathers finished items and pieces of text until the last event brings the reply,
 * and fills that reply's output if it is empty. Both forms end in answer_of(), so status, refusals
 * and usage are judged in one place. The caller then takes the Answer as text or as JSON.
 */
#include "llm/responses.h"

#include <algorithm>

#include "base/event_stream.h"
#include "base/text.h"
#include "llm/exchange.h"
#include "llm/model_rules.h"
#include "llm/schema_forms.h"

namespace orvane::llm::responses {
namespace {

using Kind = LlmError::Kind;

struct Part {
  std::optional<std::string> type;
  std::optional<std::string> text;

  static const record::Table& table() {
    static const auto table =
        record::Table::of<Part>("ResponsesOutputContent", {
                                                              record::optional<&Part::type>("type"),
                                                              record::optional<&Part::text>("text"),
                                                          });
    return table;
  }
};

// One entry of the output. A missing type counts as a message and a missing phase as part of the
// answer, so services that leave these fields out are still understood.
struct Item {
  std::optional<std::string> type;
  std::optional<std::string> phase;
  std::optional<std::vector<Part>> content;  // of thoughts it may be null

  // Thoughts and calls of tools are no answer, and neither is what the model says on its way to
  // one.
  bool is_answer() const { return type.value_or("message") == "message" && phase != "commentary"; }

  static const record::Table& table() {
    static const auto table = record::Table::of<Item>(
        "ResponsesOutputItem", {
                                   record::optional<&Item::type>("type"),
                                   record::optional<&Item::phase>("phase"),
                                   record::optional<&Item::content>("content"),
                               });
    return table;
  }
};

struct Details {
  std::optional<std::string> reason;

  static const record::Table& table() {
    static const auto table = record::Table::of<Details>(
        "ResponsesIncompleteDetails", {
                                          record::optional<&Details::reason>("reason"),
                                      });
    return table;
  }
};

struct Reply {
  std::optional<std::string> status;
  std::optional<Details> incomplete_details;
  std::optional<std::vector<Item>> output;
  json::Value usage;
  std::optional<std::string> model;

  static const record::Table& table() {
    static const auto table = record::Table::of<Reply>(
        "ResponsesReply", {
                              record::optional<&Reply::status>("status"),
                              record::optional<&Reply::incomplete_details>("incomplete_details"),
                              record::optional<&Reply::output>("output"),
                              record::defaulted<&Reply::usage>("usage"),
                              record::optional<&Reply::model>("model"),
                          });
    return table;
  }
};

// The stream has begun with a success, so the failure has no status of its own.
[[noreturn]] void fail(const json::Value& event, std::string_view question) {
  // The whole event becomes the body, so that refusal() can find the error's code in it:
  // "insufficient_quota" ends up as an exhausted quota, not as a plain 502.
  throw refusal({.status = 502, .headers = {}, .body = json::write(event)}, question);
}

// Turns a complete reply into an Answer. A reply without a status counts as completed, and one
// without a model gets the name that was asked for.
Answer answer_of(const json::Value& value, std::string_view asked, std::string_view question) {
  const Reply reply = read_answer<Reply>(value);
  const std::string status = reply.status.value_or("completed");
  const std::string reason =
      reply.incomplete_details ? reply.incomplete_details->reason.value_or("") : "";
  // Only the token limit makes an incomplete reply an error. One that a content filter has ended
  // is returned with the text so far and is_refused set.
  if (status == "incomplete" && reason == "max_output_tokens")
    throw LlmError(Kind::truncated_response, std::string(asked));
  if (status == "failed" || status == "cancelled") fail(value, question);

  Answer answer{.text = {}, .model = reply.model.value_or(std::string(asked))};
  answer.is_refused = reason == "content_filter";
  answer.usage = usage_in(reply.usage, "input_tokens", "output_tokens");
  for (const Item& item : reply.output.value_or(std::vector<Item>())) {
    if (!item.is_answer() || !item.content) continue;
    for (const Part& part : *item.content) {
      if (part.type == "refusal") answer.is_refused = true;
      // Texts of several parts and items are joined with nothing between them.
      if (part.type == "output_text") answer.text += part.text.value_or("");
    }
  }
  return answer;
}

// A gateway has hung up, which passes.
LlmError cut_off(const char* where) {
  return LlmError(Kind::unexpected_shape, where, {.failure_class = FailureClass::transient});
}

// --- Events --------------------------------------------------------------------------------------

class Events {
 public:
  // Keeps views of both strings, so their owners have to outlive this object.
  Events(std::string_view asked, std::string_view question) : asked_(asked), question_(question) {}

  void take(const http::Event& event) {
    const std::string_view data = text::trim(event.data);
    // The end mark "[DONE]" is skipped and completes nothing: a stream with pieces and this mark,
    // but no final reply, still counts as cut off.
    if (data.empty() || data == "[DONE]") return;
    json::Value value;
    try {
      value = json::parse(data);
    } catch (const json::ParseError& error) {
      // After the final reply a broken event can't be a stream that ended too early, so it is
      // reported as a bad answer. Before it, half an event means a lost connection, which is worth
      // another try.
      if (answer_) refuse_answer(error);
      throw cut_off("the answer's stream was cut off within an event");
    }
    std::string_view type = json::text_of(value, "type");
    // The type within the data wins; the name on the event's own line serves for data that has
    // none.
    if (type.empty()) type = event.name;
    const json::Value* error = json::find(value, "error");
    // An "error" that is null is no failure. This comes before the other types, so a failed reply
    // never reaches finish().
    if ((error && !error->is_null()) || type == "error" || type == "response.failed" ||
        type == "response.cancelled")
      fail(value, question_);
    if (type == "response.output_text.delta") {
      pieces_ += json::text_of(value, "delta");
    } else if (const json::Value* item = json::find(value, "item");
               item && type == "response.output_item.done") {
      items_.push_back(*item);
    } else if (type == "response.completed" || type == "response.incomplete") {
      const json::Value* reply = json::find(value, "response");
      // Where the event has no "response" around the reply, the event itself is read as the reply.
      finish(reply ? *reply : value);
    }
  }

  // Hands the answer over and leaves this object without a usable one, so it is for one call after
  // the last event.
  Answer answer() && {
    if (!answer_) throw cut_off("the answer's stream ended before response.completed");
    // The pieces are a last resort, for streams that neither finished an item nor repeated the
    // text at the end. They hold the deltas of any output text, commentary too, so once an item
    // was finished its own text decides, even if that leaves the answer empty.
    if (answer_->text.empty() && !answer_->is_refused && items_.empty()) answer_->text = pieces_;
    return *std::move(answer_);
  }

 private:
  // Some services leave out of the last event what they have said before.
  void finish(json::Value reply) {
    const json::Value* output = json::find(reply, "output");
    const bool has_output = output && output->is_array() && !output->get_array().empty();
    // Replaces a missing, null or empty output by the finished items. A reply that is no object is
    // passed on as it is.
    if (!has_output && reply.is_object()) reply.get_object()["output"] = items_;
    answer_ = answer_of(reply, asked_, question_);
  }

  const std::string_view asked_;
  const std::string_view question_;
  json::Array items_;
  std::string pieces_;
  std::optional<Answer> answer_;
};

}  // namespace

json::Object request_body(std::string_view model, const Request& request, const json::Value& schema,
                          std::optional<ReasoningEffort> effort) {
  json::Object body{{"model", model}};
  if (request.system) body["instructions"] = *request.system;
  json::Array input;
  for (const Message& message : request.messages) {
    // What the user said is input; a former answer of the model has to be sent back as output
    // text.
    const bool is_ours = message.role == Role::user;
    input.push_back({{"type", "message"},
                     {"role", record::name(message.role)},
                     {"content", json::Array{{{"type", is_ours ? "input_text" : "output_text"},
                                              {"text", message.text}}}}});
  }
  body["input"] = std::move(input);
  constexpr std::uint32_t least_tokens = 16;  // for which services can be asked
  // A request for 1 token is sent as 16.
  body["max_output_tokens"] = std::max(request.max_tokens, least_tokens);
  // Efforts beyond max are lowered to it first; openai_rules() then picks what this model takes.
  // For gpt-5.4, "persistent" is sent as "xhigh".
  const auto wish = effort ? std::optional(std::min(*effort, ReasoningEffort::max)) : std::nullopt;
  const OpenAiRules rules = openai_rules(model, wish);
  if (request.temperature && rules.takes_temperature)
    body["temperature"] = record::to_json(*request.temperature);
  // The service would otherwise keep the response, as that is the protocol's default.
  body["store"] = false;
  if (!schema.is_null())
    body["text"] = {{"format",
                     {{"type", "json_schema"},
                      {"name", "Result"},
                      {"schema", strict_schema(schema)},
                      {"strict", true}}}};
  if (rules.effort) body["reasoning"] = {{"effort", record::name(*rules.effort)}};
  return body;
}

// Moves the text out and looks at neither blankness nor is_refused, so a caller who needs to know
// has to look before.
Completion Answer::as_text() && {
  return {std::move(text), std::move(model), usage};
}

// A refusal counts only when there is no text. If there is one it is parsed, whatever is_refused
// says.
JsonCompletion Answer::as_json() const {
  if (text::is_blank(text)) {
    if (is_refused) throw LlmError(Kind::unexpected_shape, "the model refused to answer");
    throw LlmError(Kind::empty_content, model);
  }
  try {
    return {json::parse(text::trim(text)), usage};
  } catch (const json::ParseError& error) {
    refuse_answer(error);
  }
}

Answer read(const http::Client::Response& response, std::string_view asked,
            std::string_view question) {
  const auto type = response.headers.find_text("content-type").value_or("");
  const std::string_view start = text::trim(response.body);
  // The body's beginning is checked too, for services that send events under another content type.
  const bool has_events = type.find("event-stream") != type.npos || start.starts_with("event:") ||
                          start.starts_with("data:");
  if (!has_events) return answer_of(json_of(response), asked, question);
  http::EventReader reader;
  reader.add(response.body);
  // Lets out a last event that no blank line has closed, as the final reply may be just that one.
  reader.end();
  Events events(asked, question);
  while (const auto event = reader.next()) events.take(*event);
  return std::move(events).answer();
}

}  // namespace orvane::llm::responses
