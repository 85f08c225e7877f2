// GitHub Copilot CLI: ~/.copilot/session-state/<session>/events.jsonl
#include "cli/transcripts/forms.h"

namespace orvane::cli::transcripts {
namespace {

// What hooks have answered stands behind the output.
std::string_view without_guidance(std::string_view output) {
  // Without the marker find gives npos, and substr then returns the whole output.
  return output.substr(0, output.find("\nAdditional guidance from postToolUse hooks:"));
}

void read_result(const json::Value& data, Teller& teller) {
  // Only an explicit false is a failure. The same answer then picks the shape of the result, an
  // "error" text or a "tool_result" object.
  const bool has_failed = member(data, "success") == false;
  json::Object told;
  if (has_failed)
    told["error"] = json::text_of(member(data, "error"), "message");
  else
    told["tool_result"] = {{"result_type", "success"},
                           {"text_result_for_llm", without_guidance(json::text_of(member(data, "result"), "content"))}};
  teller.result(json::text_of(data, "toolCallId"), std::move(told), has_failed);
}

// Calls are told from the assistant's message and their results from a later record of its own,
// joined by toolCallId.
void read(const json::Value& record, Teller& teller) {
  const json::Value* data = json::find(record, "data");
  if (!data || json::find(record, "agentId")) return;  // a subagent writes into the same file
  const std::string_view type = json::text_of(record, "type");
  if (type == "session.start" || type == "session.resume") {
    teller.works_in(json::text_of(member(*data, "context"), "cwd"));
  } else if (type == "user.message") {
    teller.prompt(json::text_of(*data, "content"));
  } else if (type == "assistant.message") {
    teller.answer(json::text_of(*data, "content"));
    const json::Array* calls = member(*data, "toolRequests").if_array();
    // The text of the message is told without a number, so calls count from 1: the first request
    // is 1, the second 2. A message with no list of calls still has its text told.
    for (std::size_t i = 0; calls && i < calls->size(); ++i) {
      const json::Value& call = (*calls)[i];
      teller.call(json::text_of(call, "name"), member(call, "arguments"), json::text_of(call, "toolCallId"), i + 1);
    }
  } else if (type == "tool.execution_complete") {
    read_result(*data, teller);
  }
}

}  // namespace

Reader read_copilot() { return read; }

}  // namespace orvane::cli::transcripts
