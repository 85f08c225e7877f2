// Claude Code. Its sessions: ~/.claude/projects/<folder>/<session>.jsonl
#include <re2/re2.h>

#include "base/text.h"
#include "core/agents/agent.h"
#include "core/prompt_parts.h"

namespace orvane::transcripts {
namespace {

// Stands before what somebody says who refuses a tool.
constexpr std::string_view before_correction = "the user said:";

bool is_true(const json::Value& record, std::string_view name) { return member(record, name) == true; }

void read_user(std::string_view text, std::size_t place, Teller& teller);

void read_part(const json::Value& record, const json::Value& part, bool is_user, std::size_t place, Teller& teller) {
  const std::string_view type = json::text_of(part, "type");
  if (type == "text") {
    const std::string_view text = json::text_of(part, "text");
    is_user ? read_user(text, place, teller) : teller.answer(text, place);
  } else if (type == "tool_use") {
    teller.call(json::text_of(part, "name"), member(part, "input"), json::text_of(part, "id"), place);
  } else if (type == "tool_result") {
    // Hooks are given what the tool itself has returned, but failures as the model is told of them.
    const bool has_failed = is_true(part, "is_error");
    const json::Value* own = has_failed ? nullptr : json::find(record, "toolUseResult");
    teller.result(json::text_of(part, "tool_use_id"), {{"tool_response", own ? *own : member(part, "content")}},
                  has_failed, place);
    // Who refuses a call, or a plan, says there what to do in its place. Where nobody has refused it, its tool says so.
    const bool has_run = json::text_of(member(record, "permissionDecision"), "decision") == "accept";
    const std::string text = has_failed && !has_run ? message_text(json::find(part, "content")) : "";
    if (const std::size_t at = text.find(before_correction); at != text.npos && text.starts_with("The user doesn't want to"))
      teller.unheard_prompt(text::trim(std::string_view(text).substr(at + before_correction.size())), place);
  }
}

// Notes of the program, what a subagent was told, and what is left of a longer conversation.
bool is_note(const json::Value& record) {
  return is_true(record, "isMeta") || is_true(record, "isSidechain") || is_true(record, "isCompactSummary");
}

// Of a command of the user's own the record has the parts, its hook what was typed: "/fix the hinge". Those of the
// program begin with their name, and no hook tells them.
std::optional<std::string> own_command(std::string_view text) {
  static const re2::RE2 command(
      R"((?s)^<command-message>.*?</command-message>\s*<command-name>(.*?)</command-name>)"
      R"((?:\s*<command-args>(.*?)</command-args>)?\s*$)");
  std::string name, arguments;
  if (!re2::RE2::FullMatch(text, command, &name, &arguments)) return std::nullopt;
  return arguments.empty() ? name : name + " " + arguments;
}

void read_user(std::string_view text, std::size_t place, Teller& teller) {
  if (text.starts_with("[Request interrupted by user")) return teller.cut_off();
  const auto command = own_command(text);
  teller.prompt(command ? *command : text, place);
}

void read_attachment(const json::Value& attachment, Teller& teller) {
  // Typed while the agent was at work, and given to it between two tools.
  if (json::text_of(attachment, "type") == "queued_command" && json::text_of(attachment, "commandMode") == "prompt")
    teller.prompt(message_text(json::find(attachment, "prompt")));
}

void read(const json::Value& record, Teller& teller) {
  const std::string_view type = json::text_of(record, "type");
  if (is_note(record)) return;
  if (type == "attachment") return read_attachment(member(record, "attachment"), teller);
  const json::Value& message = member(record, "message");
  const bool is_user = type == "user";
  if (!is_user && (type != "assistant" || json::text_of(message, "model") == "<synthetic>")) return;
  teller.works_in(json::text_of(record, "cwd"));
  const json::Value& content = member(message, "content");
  if (const json::String* text = content.if_string()) {
    is_user ? read_user(*text, 0, teller) : teller.answer(*text);
  } else if (const json::Array* parts = content.if_array()) {
    for (std::size_t i = 0; i < parts->size(); ++i) read_part(record, (*parts)[i], is_user, i, teller);
  }
}

bool is_typed(const json::Value& record) {
  if (json::text_of(record, "type") != "user" || is_note(record)) return false;
  const json::Value& content = member(member(record, "message"), "content");
  const json::Array* parts = content.if_array();
  if (parts && (parts->empty() || json::text_of(parts->front(), "type") == "tool_result")) return false;
  const std::string text = message_text(&content);
  return !text::is_blank(text) && (!text::is_blank(said_in(text, Voice::pasted)) || own_command(text));
}

std::optional<Node> node(const json::Value& record) {
  const std::string_view id = json::text_of(record, "uuid");
  if (id.empty() || !json::find(record, "parentUuid") || is_true(record, "isSidechain")) return std::nullopt;
  // Where a long conversation was shortened.
  const std::string_view logical = json::text_of(record, "logicalParentUuid");
  return Node{id, logical.empty() ? json::text_of(record, "parentUuid") : logical, is_typed(record)};
}

}  // namespace
}  // namespace orvane::transcripts

namespace orvane {

constinit const Agent claude_code_agent = {
    .traits = {.agent = AgentKind::claude_code,
               .listens_at_prompts = true,
               .silence = AgentTraits::Silence::at_compactions,
               .subagents = AgentTraits::Subagents::parents_session,
               .tells_compaction = true,
               .tells_answer = true},
    .records = {.agent = AgentKind::claude_code,
                .folders = 1,
                .prefix = "",
                .suffix = ".jsonl",
                .id = transcripts::Form::Id::file,
                .record_id = "uuid",
                .copies_records = true,
                .node = transcripts::node,
                .before_unheard = transcripts::before_correction,
                .reader = [] { return transcripts::Reader(transcripts::read); }}};

}  // namespace orvane
