// Kimi Code CLI: ~/.kimi-code/sessions/<folder>/<session>/agents/main/wire.jsonl. Each prompt and each answer stands
// there several times; what is said of the model's context has each of them once.
#include "cli/transcripts/forms.h"

namespace orvane::cli::transcripts {
namespace {

// Lets through only the user's own words; the model's answers reach the teller by way of
// read_step.
void read_message(const json::Value& message, Teller& teller) {
  if (json::text_of(message, "role") != "user") return;
  const json::Value& origin = member(message, "origin");
  // An empty kind counts as typed by the user. For a skill, the prompt is only the arguments given
  // to it, and a message of another kind is dropped.
  const std::string_view kind = json::text_of(origin, "kind");
  if (kind == "skill_activation")
    teller.prompt(json::text_of(origin, "skillArgs"));
  else if (kind.empty() || kind == "user")
    teller.prompt(message_text(json::find(message, "content")));
}

void read_step(const json::Value& event, Teller& teller) {
  const std::string_view type = json::text_of(event, "type");
  const std::string_view call = json::text_of(event, "toolCallId");
  if (type == "content.part") {
    const json::Value& part = member(event, "part");
    if (json::text_of(part, "type") == "text") teller.answer(json::text_of(part, "text"));
  } else if (type == "tool.call") {
    teller.call(json::text_of(event, "name"), member(event, "args"), call);
  } else if (type == "tool.result") {
    const json::Value& result = member(event, "result");
    // Only a JSON true marks a failure, so a result without this member counts as a success.
    const bool has_failed = member(result, "isError") == true;
    const std::string output = message_text(json::find(result, "output"));
    json::Object told;
    if (has_failed)
      told["error"] = {{"message", output}};
    else
      told["tool_output"] = output;
    teller.result(call, std::move(told), has_failed);
  }
}

void read(const json::Value& record, Teller& teller) {
  const std::string_view type = json::text_of(record, "type");
  const bool is_message = type == "context.append_message";
  // The key is picked before the type is fully checked: a record of a third type is looked up
  // under "event" too, and the type test on the next line drops it even if it has one.
  const json::Value* inner = json::find(record, is_message ? "message" : "event");
  if (!inner || (!is_message && type != "context.append_loop_event")) return;
  // The time goes first, so that it is set before anything from the same record is told.
  teller.happened_at(time_of_millis(json::find(record, "time")));
  is_message ? read_message(*inner, teller) : read_step(*inner, teller);
}

}  // namespace

Reader read_kimi() { return read; }

}  // namespace orvane::cli::transcripts
