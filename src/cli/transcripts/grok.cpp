// Grok Build CLI: ~/.grok/sessions/<folder>/<session>/updates.jsonl. The file beside it from which the agent resumes
// is written anew at each compaction; this one only grows.
#include "base/digest.h"
#include "cli/transcripts/forms.h"

namespace orvane::cli::transcripts {
namespace {

// Commands for the program itself, and what it says to its model in the user's place.
bool is_of_program(const json::Value& update) {
  const json::Value& notes = member(update, "_meta");
  return json::find(notes, "hostTurn") || json::find(notes, "hideFromScrollback") ||
         json::find(member(member(update, "content"), "_meta"), "bash_command");
}

// Tools of other programs are called through one of its own, with their name and input inside.
void read_call(const json::Value& update, Teller& teller) {
  const json::Value& input = member(update, "rawInput");
  const std::string_view inner = json::text_of(input, "tool_name");
  const std::string_view name = json::text_of(member(member(update, "_meta"), "x.ai/tool"), "name");
  if (json::find(member(update, "_meta"), "bash_mode")) return;
  teller.call(inner.empty() ? name : inner, input, json::text_of(update, "toolCallId"));
}

void read(const json::Value& record, Teller& teller) {
  const json::Value& parameters = member(record, "params");
  const json::Value& update = member(parameters, "update");
  const json::Value* time = json::find(member(parameters, "_meta"), "agentTimestampMs");
  const std::string_view type = json::text_of(update, "sessionUpdate");
  if (type.empty() || !time) return;
  // A forked session has the same updates under its own id.
  teller.begin(digest::sha256_hex_of({json::write(*time), json::write(update)}), time_of_millis(time));
  const std::string_view text = json::text_of(member(update, "content"), "text");
  if (type == "user_message_chunk") {
    if (!is_of_program(update)) teller.prompt(text);
  } else if (type == "agent_message_chunk") {
    teller.answer(text);
  } else if (type == "tool_call") {
    read_call(update, teller);
  } else if (type == "tool_call_update" && json::find(update, "rawOutput")) {
    teller.result(json::text_of(update, "toolCallId"), {{"tool_response", member(update, "rawOutput")}},
                  json::text_of(update, "status") == "failed");
  }
}

}  // namespace

Reader read_grok() { return read; }

}  // namespace orvane::cli::transcripts
