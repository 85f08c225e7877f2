/*
 * Reads the JSON that agents hand to their hooks and answers questions about it: where the agent
 * works, which session it is, whether the event is worth anything, and what the user really typed.
 * parse_payload comes first, and the rest works on its value. Most lookups go through text_at and
 * first_text, which try the names that different agents use. The views returned point into the
 * payload or the prompt, so they hold only as long as that text lives unchanged.
 */
#include "core/agents/payload.h"

#include <algorithm>
#include <initializer_list>

#include "base/digest.h"
#include "base/text.h"
#include "core/agents/own_tools.h"
#include "core/agents/tool_call.h"
#include "core/agents/traits.h"

namespace orvane {
namespace {

// Empty stands for a missing member, a value that is no text, and a blank text alike, so callers
// can go on to the next path. A text that is found is returned untrimmed.
std::string_view text_at(const json::Value& payload, std::string_view path) {
  const json::Value* value = &payload;
  for (const std::string_view name : text::split(path, '.'))
    if (!(value = json::find(*value, name))) return {};
  // Of a list the first text counts.
  const auto is_usable = [](const json::Value& item) {
    return item.is_string() && !text::is_blank(item.get_string());
  };
  if (const json::Array* items = value->if_array()) {
    const auto found = std::ranges::find_if(*items, is_usable);
    return found == items->end() ? std::string_view() : std::string_view(found->get_string());
  }
  return is_usable(*value) ? std::string_view(value->get_string()) : std::string_view();
}

// Paths lead through the members of objects.
std::string_view first_text(const json::Value& payload,
                            std::initializer_list<std::string_view> paths) {
  // The order of the paths is their rank: the first one with a usable text wins, even if later
  // ones differ.
  for (const std::string_view path : paths)
    if (const std::string_view text = text_at(payload, path); !text.empty()) return text;
  return {};
}

}  // namespace

json::Value parse_payload(std::string_view text) {
  // The mark is three bytes long in UTF-8.
  if (text.starts_with("\uFEFF")) text.remove_prefix(3);
  try {
    return json::parse(text);
  } catch (const json::ParseError&) {
    // Repair is tried only after a failure, so a sound payload is parsed once and left as it is.
    // If there is nothing to repair, the first error is thrown on. The second parse may throw as
    // well.
    const auto repaired = json::without_lone_surrogates(text);
    if (!repaired) throw;
    return json::parse(*repaired);
  }
}

// A payload with a `cursor_version` is treated as Cursor's whichever agent was named. If it has no
// usable root, the common names below still apply.
std::string_view payload_directory(AgentKind agent, const json::Value& payload) {
  // Cursor works in the first root; its `cwd` may be that of the whole program.
  if (agent == AgentKind::cursor || !first_text(payload, {"cursor_version"}).empty())
    if (const auto root = text_at(payload, "workspace_roots"); !root.empty()) return root;
  return first_text(
      payload, {"cwd", "current_dir", "working_dir", "directory", "workspacePaths",
                "workspace_roots", "workspaceRoots", "path.cwd", "info.directory",
                "properties.info.directory", "event.properties.info.directory", "payload.path.cwd",
                "payload.info.directory", "payload.properties.info.directory"});
}

std::string_view payload_session_id(AgentKind agent, const json::Value& payload) {
  // Only for agents whose traits say so. The parent's id is returned in place of the subagent's
  // own, so the work of both falls to one session.
  if (traits_of(agent).subagents == AgentTraits::Subagents::named_parent)
    if (const auto parent = first_text(payload, {"parent_agent_id"}); !parent.empty())
      return parent;
  return first_text(payload,
                    {"session_id", "sessionId", "sessionID", "session", "conversationId", "taskId",
                     "info.id", "properties.sessionID", "properties.info.id",
                     "event.properties.sessionID", "event.properties.info.id", "payload.info.id",
                     "payload.properties.sessionID", "payload.properties.info.id"});
}

bool is_subagent_payload(AgentKind agent, const json::Value& payload) {
  return std::ranges::any_of(
             text::split(traits_of(agent).subagent_marks, ' '),
             [&](std::string_view mark) { return !text_at(payload, mark).empty(); }) ||
         text::trim(first_text(payload, {"extra.platform"})) == "subagent";
}

bool follows_conversation(const json::Value& payload) {
  const std::string_view source = json::text_of(payload, "source");
  return source == "clear" || source == "fork";
}

bool tells_nothing(AgentKind agent, HookEvent event, const json::Value& payload) {
  const bool is_prompt = event == HookEvent::user_prompt;
  // Comes before the choice by agent, because a call that is reported twice is dropped for all of
  // them. The other report still arrives and stands for it.
  const auto call = read_tool_call(payload);
  if (call && own_call(*call) == OwnCall::again) return true;
  switch (agent) {
    case AgentKind::cline:  // reminds its model to go on
      return is_prompt && text_at(payload, "userPromptSubmit.prompt").starts_with("[SYSTEM] ");
    case AgentKind::gemini_cli:  // before each request to its model, whether it compresses or not
      return event == HookEvent::pre_compact && text_at(payload, "trigger") == "auto";
    case AgentKind::grok:  // is told that a subagent has finished; stops once more after its end
      return (is_prompt && text_at(payload, "promptId").starts_with("subagent-completed-")) ||
             ((event == HookEvent::stop || event == HookEvent::subagent_stop) &&
              text_at(payload, "reason") == "shutdown");
    case AgentKind::hermes:  // its `hooks doctor` tries them with made-up events
      return text_at(payload, "session_id") == "test-session";
    case AgentKind::qwen_code: {  // repeats the prompt without its words after each tool
      // Read directly and not with text_at, which gives the same empty answer for a blank prompt
      // and for none. Only a prompt that is there, is text and is blank counts as a repetition.
      const json::Value* prompt = is_prompt ? json::find(payload, "prompt") : nullptr;
      return prompt && prompt->is_string() && text::is_blank(prompt->get_string());
    }
    default:
      return false;
  }
}

std::optional<std::string> tool_callback_key(AgentKind agent, HookEvent event,
                                             const json::Value& payload) {
  const bool is_codex = agent == AgentKind::codex;
  const std::string_view name = json::text_of(payload, "hook_event_name");
  // The name in the payload has to agree with the event. A failed call has its own name, which is
  // accepted for Claude Code but not for Codex.
  const bool is_callback = (event == HookEvent::pre_tool_use && name == "PreToolUse") ||
                           (event == HookEvent::post_tool_use &&
                            (name == "PostToolUse" || (name == "PostToolUseFailure" && !is_codex)));
  if (!is_callback || (!is_codex && agent != AgentKind::claude_code)) return std::nullopt;

  const std::string_view session = first_text(payload, {"session_id"});
  const std::string_view call = json::text_of(payload, "tool_use_id");
  const std::string_view turn = is_codex ? json::text_of(payload, "turn_id") : "";
  const json::Value* agent_id = json::find(payload, "agent_id");
  // An agent_id that is there but unusable must not pass for none, or a call of a subagent could
  // get the key of one of the main agent. So no key is given then.
  const bool has_agent_id = agent_id && !agent_id->is_null();
  const std::string_view subagent = json::text_of(payload, "agent_id");
  if (session.empty() || !is_tool_call_id(call) || (is_codex && !is_tool_call_id(turn)) ||
      (has_agent_id && !is_tool_call_id(subagent)))
    return std::nullopt;

  const Uuid session_uuid = session_uuid_from_native(session);
  const std::string uuid(session_uuid.bytes.begin(), session_uuid.bytes.end());
  // The name of the event keeps the calls before and after a tool apart. The turn is empty for
  // Claude Code. A change to the label, the parts or their order changes every key.
  return digest::sha256_hex_of({"native-tool-callback-v1", record::name(agent), uuid, name, turn,
                                subagent, call});
}

std::string_view without_prompt_additions(AgentKind agent, std::string_view prompt) {
  // Cuts only if the prompt starts with `begin` and `end` occurs in it. Otherwise the prompt stays
  // whole, so a user's text that merely opens alike is kept.
  const auto remove_before = [&](std::string_view begin, std::string_view end) {
    const std::size_t at = prompt.find(end);
    const bool is_there = prompt.starts_with(begin) && at != prompt.npos;
    if (is_there) prompt.remove_prefix(at + end.size());
    return is_there;
  };
  // Files and skills may come several times and in any order, so this repeats until neither stands
  // in front. Each round shortens the prompt, so it ends.
  if (agent == AgentKind::pi || agent == AgentKind::omp) {
    while (remove_before("<file name=", "\n</file>\n") || remove_before("<skill name=", "\n</skill>\n\n")) continue;
  }
  if (agent != AgentKind::gemini_cli && agent != AgentKind::qwen_code) return prompt;
  remove_before("<hook_context>", "</hook_context>\n\n");  // "<" and ">" are written otherwise within it
  // The earlier of the two marks ends the user's words: found at 40 and 90, 40 characters stay. If
  // neither is there, both are npos and the whole prompt is returned.
  return prompt.substr(
      0, std::min(prompt.find("\n<system_note>\nThe user has explicitly selected the following agent(s): "),
                  prompt.find("\n--- Content from referenced files ---")));
}

void remove_prompt_additions(AgentKind agent, json::Value& payload) {
  // Beside the text of a command stands what its user has typed: "/fix".
  if (const std::string_view typed = json::text_of(payload, "submitted_prompt"); !text::is_blank(typed))
    payload.get_object()["prompt"] = std::string(typed);
  // Has to be read after the replacement above, so that additions are also cut from what was
  // typed, and so that the view does not point into the old text.
  const std::string_view prompt = json::text_of(payload, "prompt");
  const std::string_view own = without_prompt_additions(agent, prompt);
  // Text is only ever removed, so a shorter result is the one sign of a change. `own` points into
  // the very text that is replaced, hence the copy before the assignment.
  if (own.size() < prompt.size()) payload.get_object()["prompt"] = std::string(own);
}

}  // namespace orvane
