/*
 * Turns a hook's query and the agent's own JSON into one Event. read_event settles the agent and
 * the kind first, because the later steps read the payload by them, and then fills in session,
 * place, tool and answer. A session id in the payload goes before that of the query, which fills
 * the gap. The payload is changed on the way and moved into the event once nothing reads it any
 * more.
 */
#include "hooks/event.h"

#include "base/text.h"
#include "core/agents/payload.h"
#include "core/token.h"
#include "hooks/payload_text.h"
#include "hooks/turn_end.h"

namespace orvane::hooks {
namespace {

// Both parts must be tokens, or there is no provenance. A kind of `other` lends its own name:
// `event=my-step&extension=acme` gives acme and my-step, while `event=Stop&extension=acme` gives
// nothing, since the empty source_event is no token.
std::optional<observations::Provenance> provenance_of(const HookQuery& query, HookEvent kind) {
  const std::string_view extension = text::trim(query.extension);
  std::string_view event = text::trim(query.source_event);
  if (event.empty() && kind == HookEvent::other) event = text::trim(query.event);
  constexpr std::string_view also = "._-:";
  if (!is_token(extension, 64, also) || !is_token(event, 128, also)) return std::nullopt;
  return observations::Provenance{std::string(extension), std::string(event)};
}

// A skill or a subagent says more than the tool that starts it.
std::string tool_name(const ToolCall& call) {
  const json::Value none;
  if (call.name == "call_mcp_tool" && call.input)  // Antigravity's way to any of them
    if (auto name = mcp_tool_name(json::text_of(*call.input, "ServerName"),
                                  json::text_of(*call.input, "ToolName")))
      return *std::move(name);
  // The order decides if an input has both members: the subagent's type wins over the skill.
  for (const char* name : {"subagent_type", "skill"}) {
    const std::string_view started = json::text_of(call.input ? *call.input : none, name);
    if (!started.empty()) return std::string(started);
  }
  return std::string(call.name);
}

ToolNote note_of_tool(AgentKind agent, const json::Value& payload) {
  const auto call = read_tool_call(payload);
  if (!call) return {};
  // An id that fails the check is left empty, and the rest of the note is kept.
  return {.family = capture::tool_family(agent, call->name),
          .name = tool_name(*call),
          .call_id = is_tool_call_id(call->id) ? std::string(call->id) : "",
          .outcome = tool_outcome(agent, payload)};
}

// What is said to a subagent, and its silence afterwards, are no words of the user and no end of a
// turn.
HookEvent kind_of(HookEvent told, bool is_of_subagent) {
  if (is_of_subagent && told == HookEvent::user_prompt) return HookEvent::subagent_start;
  if (is_of_subagent && told == HookEvent::stop) return HookEvent::subagent_stop;
  return told;
}

}  // namespace

Event read_event(const HookQuery& query, json::Value payload) {
  remove_answer(payload);
  // This member outweighs the query: a payload with it under `agent=codex` is still read as
  // Cursor's.
  const bool is_cursor = json::find(payload, "cursor_version") != nullptr;
  const AgentKind agent = is_cursor ? AgentKind::cursor : parse_agent_kind(query.agent);
  const bool is_of_subagent = is_subagent_payload(agent, payload);
  const HookEvent kind =
      kind_of(record::find<HookEvent>(query.event).value_or(HookEvent::other), is_of_subagent);
  remove_prompt_additions(agent, payload);

  Event event{.kind = kind, .agent = agent};
  event.session = payload_session_id(agent, payload);
  // Hermes names the session that begins as well, and means the other one.
  if (kind == HookEvent::session_end) {
    // The test is for the member and not for the agent, so a non-blank `old_session_id` replaces
    // the session in any session end.
    const std::string ended = first_text(payload, {"old_session_id"});
    if (!text::is_blank(ended)) event.session = ended;
  }
  if (event.session.empty() && !text::is_blank(query.session_id)) event.session = query.session_id;
  event.place = query.place(payload_directory(agent, payload));
  if (kind == HookEvent::pre_tool_use || kind == HookEvent::post_tool_use)
    event.tool = note_of_tool(agent, payload);
  event.answer = take_answer(payload, agent, kind);
  if (!text::is_truthy(query.capture_assistant)) event.answer.clear();
  event.occurred_at = parse_rfc3339(json::text_of(payload, "occurred_at"));
  // Whatever reads the payload has to stand above this move.
  event.payload = std::move(payload);
  event.provenance = provenance_of(query, kind);
  if (is_token(query.ingest_key, 64, "_-")) event.key = query.ingest_key;
  event.is_automated = text::trim(query.session_origin) == "automation";
  event.is_doubtful = text::is_truthy(query.doubtful);
  event.drops_subagents = text::is_truthy(query.drop_subagent);
  event.searches_everywhere = text::is_truthy(query.default_global);
  event.reaches_all_owners = text::is_truthy(query.all_owners);
  // The next session goes on with the agent's work, not with what it had somebody else do.
  event.leaves_handoff = !is_of_subagent && text::read_switch(query.auto_handoff).value_or(true);
  // An absent switch is not equal to false, so the project stays in the profile unless the query
  // turns it off.
  event.stays_out_of_profile = text::read_switch(query.profile_contribute) == false;
  if (!text::is_blank(query.ws_idle)) event.silence = longest_silence(query.ws_idle);
  event.unread_answer = text::trim(query.unread_answer);
  return event;
}

}  // namespace orvane::hooks
