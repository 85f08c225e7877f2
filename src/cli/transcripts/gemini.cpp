// Gemini CLI: ~/.gemini/tmp/<folder>/chats/session-<time>-<id>.jsonl
#include "cli/transcripts/forms.h"

namespace orvane::cli::transcripts {
namespace {

// What was typed, where the record has it. Else the answers of hooks stand there as parts of their own.
std::string prompt_of(const json::Value& record) {
  // An empty displayContent is still taken; the parts are looked at only where the field is
  // absent.
  if (const json::Value* typed = json::find(record, "displayContent")) return message_text(typed);
  const json::Value& content = member(record, "content");
  const json::Array* parts = content.if_array();
  if (!parts) return message_text(&content);
  std::string prompt;
  for (const json::Value& part : *parts) {
    const std::string_view text = json::text_of(part, "text");
    // A part is dropped only if it is a hook's answer from end to end. One that opens with the tag
    // but goes on with typed words stays whole here.
    if (!text.starts_with("<hook_context>") || !text.ends_with("</hook_context>"))
      prompt.append(prompt.empty() || text.empty() ? "" : "\n").append(text);
  }
  return prompt;
}

// Call and result are told from the same record, one behind the other and with the same part
// number, once the status is final. A cancelled call counts as failed.
void read_call(const json::Value& call, std::size_t part, Teller& teller) {
  const std::string_view status = json::text_of(call, "status");
  if (status != "success" && status != "error" && status != "cancelled") return;  // it comes again
  const std::string_view id = json::text_of(call, "id");
  teller.call(json::text_of(call, "name"), member(call, "args"), id, part);

  json::Object response;
  // Only the first result is read. An error takes the place of the output in llmContent and is
  // added as "error" besides.
  if (const json::Array* results = member(call, "result").if_array(); results && !results->empty()) {
    const json::Value& told = member(member(results->front(), "functionResponse"), "response");
    const std::string_view error = json::text_of(told, "error");
    response["llmContent"] = error.empty() ? json::text_of(told, "output") : error;
    if (!error.empty()) response["error"] = {{"message", error}};
  }
  teller.result(id, {{"tool_response", std::move(response)}}, status != "success", part);
}

class Gemini {
 public:
  void operator()(const json::Value& record, Teller& teller) {
    if (const json::Value* changes = json::find(record, "$set")) {
      // A shortened conversation is written down once more, up to the next patch.
      is_repeated_ |= json::find(*changes, "sessionId") != nullptr;
      return;
    }
    // A patch need not have a type that passes the check below, so the flag has to be cleared
    // ahead of it.
    if (json::find(record, "$patch")) is_repeated_ = false;
    const std::string_view type = json::text_of(record, "type");
    if (is_repeated_ || (type != "user" && type != "gemini")) return;
    if (type == "user") return teller.prompt(prompt_of(record));
    if (!json::find(record, "model")) return;  // said by the program
    teller.answer(message_text(json::find(record, "content")));
    const json::Array* all = member(record, "toolCalls").if_array();
    // The text is told without a number, so calls start at 1.
    for (std::size_t i = 0; all && i < all->size(); ++i) read_call((*all)[i], i + 1, teller);
  }

 private:
  bool is_repeated_ = false;
};

}  // namespace

// A rewind is looked for first, as its node bears the id of the record gone back to. A user record
// with nothing typed, such as one of hook answers alone, is a node but no prompt.
std::optional<Node> gemini_node(const json::Value& record) {
  if (const std::string_view target = json::text_of(record, "$rewindTo"); !target.empty())
    return Node{.id = target, .order = Node::Order::back_to};
  const std::string_view id = json::text_of(record, "id"), type = json::text_of(record, "type");
  if (id.empty() || (type != "user" && type != "gemini")) return std::nullopt;
  return Node{.id = id, .is_prompt = type == "user" && !prompt_of(record).empty(), .order = Node::Order::behind_last};
}

// Each call makes a reader with is_repeated_ unset, so one session doesn't silence another.
Reader read_gemini() { return Gemini(); }

}  // namespace orvane::cli::transcripts
