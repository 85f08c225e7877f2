// Kiro: ~/.kiro/sessions/cli/<session>.jsonl with <session>.json beside it, and since its third version
// ~/.kiro/sessions/<session>/messages.jsonl with session.json
#include "cli/transcripts/forms.h"

namespace orvane::cli::transcripts {
namespace {

// The order of the names is their precedence: with {"content", "output"}, an empty "content" falls
// through to "output". The view points into the value and must not outlive it.
std::string_view first_text(const json::Value& value, std::initializer_list<const char*> names) {
  for (const char* name : names)
    if (const std::string_view text = json::text_of(value, name); !text.empty()) return text;
  return {};
}

// Takes both shapes of a result: a list of parts under "content", or plain text under one of three
// names.
std::string output_of(const json::Value& result) {
  const json::Array* parts = member(result, "content").if_array();
  if (!parts) return std::string(first_text(result, {"content", "output", "text"}));
  std::string output;
  // Text parts are joined by line breaks, so "a" and "b" give "a\nb". Parts of another kind add
  // nothing, not even a break.
  for (const json::Value& part : *parts)
    if (json::text_of(part, "kind") == "text")
      output.append(output.empty() ? "" : "\n").append(json::text_of(part, "data"));
  return output;
}

// `part` is the item's position in its record, which tells apart several items that share one
// record.
void read_item(std::string_view owner, const json::Value& item, std::size_t part, Teller& teller) {
  const std::string_view kind = json::text_of(item, "kind");
  const json::Value& data = member(item, "data");
  // Calls and results look for the identifier under the same names in the same order, so that a
  // result can be matched with its call.
  const std::string_view call = first_text(data, {"tool_use_id", "toolUseId", "id"});
  if (kind == "text" && owner == "Prompt") teller.prompt(json::text_of(item, "data"), part);
  if (kind == "text" && owner == "AssistantMessage") teller.answer(json::text_of(item, "data"), part);
  if (kind == "toolUse")
    teller.call(first_text(data, {"name", "toolName", "tool_name"}), member(data, "input"), call, part);
  if (kind == "toolResult") {
    // Either spelling marks a failure; with neither, the call has succeeded.
    const bool has_failed = member(data, "is_error") == true || member(data, "isError") == true;
    teller.result(call, {{"tool_response", {{"success", !has_failed}, {"result", output_of(data)}}}}, has_failed, part);
  }
}

void read(const json::Value& record, Teller& teller) {
  const json::Value& data = member(record, "data");
  if (json::text_of(record, "version") != "v1") return;
  teller.happened_at(time_of_millis(json::find(member(data, "meta"), "timestamp")));
  const json::Array* items = member(data, "content").if_array();
  // The position counts items of each kind: in [text, toolUse] the call is part 1. Without a
  // content array the loop does not run.
  for (std::size_t i = 0; items && i < items->size(); ++i)
    read_item(json::text_of(record, "kind"), (*items)[i], i, teller);
}

// Here a record holds a single event, so no part number is passed on.
void read_3(const json::Value& record, Teller& teller) {
  const json::Value& payload = member(record, "payload");
  const std::string_view type = json::text_of(payload, "type");
  const std::string_view text = json::text_of(payload, "content");
  const std::string_view call = json::text_of(payload, "toolCallId");
  if (type == "user") teller.prompt(text);
  if (type == "assistant" && json::text_of(payload, "operationType") == "Say") teller.answer(text);
  if (type == "tool_call") teller.call(json::text_of(payload, "toolName"), member(payload, "args"), call);
  if (type == "tool_result") {
    // Only an explicit false is a failure; a result without "success" counts as successful.
    const bool has_failed = member(payload, "success") == false;
    teller.result(call, {{"tool_response", {{"success", !has_failed}, {"result", text}}}}, has_failed);
  }
}

}  // namespace

Reader read_kiro() { return read; }
Reader read_kiro_3() { return read_3; }

}  // namespace orvane::cli::transcripts
