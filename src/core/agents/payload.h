// What agents hand to their hooks: one JSON object for each event. Each agent has its own names for
// the same things; for tool calls see core/agents/tool_call.h.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/json.h"
#include "core/agent_kind.h"
#include "core/hook_event.h"

namespace orvane {

// Throws json::ParseError. Takes what some agents get wrong: a byte order mark, and halves of
// characters where they cut a text.
json::Value parse_payload(std::string_view text);

// Where the agent works, and its own id for the session; empty when the payload does not say. What
// a subagent does belongs to the session that sent it out, if the payload names that.
std::string_view payload_directory(AgentKind agent, const json::Value& payload);
std::string_view payload_session_id(AgentKind agent, const json::Value& payload);

// Whether the event belongs to an agent that another one has started.
bool is_subagent_payload(AgentKind agent, const json::Value& payload);

// Whether a session that starts goes on with the conversation of another one in the same agent, which was put away
// for it or copied.
bool follows_conversation(const json::Value& payload);

// Some agents call their hooks when nobody has done anything, or a second time for the same.
bool tells_nothing(AgentKind agent, HookEvent event, const json::Value& payload);

// Equal for two deliveries of one call of a hook around a tool. Only Claude Code and Codex report
// enough to tell.
std::optional<std::string> tool_callback_key(AgentKind agent, HookEvent event,
                                             const json::Value& payload);

// Without what some agents add to the user's prompt: what hooks have told its model, notes, skills, and the whole text
// of the files that it names. These may be excluded, so this comes before anything else is done with a prompt.
std::string_view without_prompt_additions(AgentKind agent, std::string_view prompt);
// The same for the prompt in a payload.
void remove_prompt_additions(AgentKind agent, json::Value& payload);

}  // namespace orvane
