// Claude Code: ~/.claude/projects/<folder>/<session>.jsonl
#include "cli/transcripts/forms.h"

namespace orvane::cli::transcripts {
namespace {

bool is_true(const json::Value& record, std::string_view name) { return member(record, name) == true; }

void read_part(const json::Value& record, const json::Value& part, bool is_user, std::size_t place, Teller& teller) {
  const std::string_view type = json::text_of(part, "type");
  if (type == "text") {
    const std::string_view text = json::text_of(part, "text");
    is_user ? teller.prompt(text, place) : teller.answer(text, place);
  } else if (type == "tool_use") {
    teller.call(json::text_of(part, "name"), member(part, "input"), json::text_of(part, "id"), place);
  } else if (type == "tool_result") {
    // Hooks are given what the tool itself has returned, but failures as the model is told of them.
    const bool has_failed = is_true(part, "is_error");
    const json::Value* own = has_failed ? nullptr : json::find(record, "toolUseResult");
    teller.result(json::text_of(part, "tool_use_id"), {{"tool_response", own ? *own : member(part, "content")}},
                  has_failed, place);
  }
}

void read(const json::Value& record, Teller& teller) {
  const std::string_view type = json::text_of(record, "type");
  const json::Value* message = json::find(record, "message");
  const bool is_user = type == "user";
  if (!message || (!is_user && type != "assistant")) return;
  // Notes of the program, what a subagent was told, and what is left of a longer conversation.
  if (is_true(record, "isMeta") || is_true(record, "isSidechain") || is_true(record, "isCompactSummary")) return;
  teller.works_in(json::text_of(record, "cwd"));
  const json::Value* content = json::find(*message, "content");
  if (!content) return;
  if (const json::String* text = content->if_string()) {
    is_user ? teller.prompt(*text) : teller.answer(*text);
  } else if (const json::Array* parts = content->if_array()) {
    for (std::size_t i = 0; i < parts->size(); ++i) read_part(record, (*parts)[i], is_user, i, teller);
  }
}

}  // namespace

Reader read_claude_code() { return read; }

}  // namespace orvane::cli::transcripts
