// GitHub Copilot CLI: ~/.copilot/session-state/<session>/events.jsonl
#include "cli/transcripts/forms.h"

namespace orvane::cli::transcripts {
namespace {

// What hooks have answered stands behind the output.
std::string_view without_guidance(std::string_view output) {
  return output.substr(0, output.find("\nAdditional guidance from postToolUse hooks:"));
}

void read_result(const json::Value& data, Teller& teller) {
  const json::Value none;
  const json::Value* success = json::find(data, "success");
  const bool has_failed = success && *success == false;
  const json::Value* owner = json::find(data, has_failed ? "error" : "result");
  json::Object told;
  if (has_failed)
    told["error"] = json::text_of(owner ? *owner : none, "message");
  else
    told["tool_result"] = {{"result_type", "success"},
                           {"text_result_for_llm", without_guidance(json::text_of(owner ? *owner : none, "content"))}};
  teller.result(json::text_of(data, "toolCallId"), std::move(told), has_failed);
}

void read(const json::Value& record, Teller& teller) {
  const json::Value* data = json::find(record, "data");
  if (!data || json::find(record, "agentId")) return;  // a subagent writes into the same file
  const std::string_view type = json::text_of(record, "type");
  if (type == "session.start" || type == "session.resume") {
    if (const json::Value* context = json::find(*data, "context")) teller.works_in(json::text_of(*context, "cwd"));
  } else if (type == "user.message") {
    teller.prompt(json::text_of(*data, "content"));
  } else if (type == "assistant.message") {
    teller.answer(json::text_of(*data, "content"));
    const json::Value* requests = json::find(*data, "toolRequests");
    const json::Array* calls = requests ? requests->if_array() : nullptr;
    for (std::size_t i = 0; calls && i < calls->size(); ++i) {
      const json::Value* input = json::find((*calls)[i], "arguments");
      teller.call(json::text_of((*calls)[i], "name"), input ? *input : json::Value(),
                  json::text_of((*calls)[i], "toolCallId"), i + 1);
    }
  } else if (type == "tool.execution_complete") {
    read_result(*data, teller);
  }
}

}  // namespace

Reader read_copilot() { return read; }

}  // namespace orvane::cli::transcripts
