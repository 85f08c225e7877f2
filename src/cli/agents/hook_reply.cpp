#include "cli/agents/hook_reply.h"

#include "base/json.h"
#include "base/text.h"
#include "core/agents/traits.h"
#include "core/clip.h"

namespace orvane::cli {
namespace {

// The agent refuses an answer that names another event than the one it has told of.
std::string_view name_in_reply(HookEvent event, std::string_view told) {
  switch (event) {
    case HookEvent::user_prompt:
      return "UserPromptSubmit";
    case HookEvent::subagent_start:
      return "SubagentStart";
    case HookEvent::pre_tool_use:
      return "PreToolUse";
    case HookEvent::post_tool_use:
      return told == "PostToolUseFailure" ? told : "PostToolUse";
    default:
      return "SessionStart";
  }
}

bool wants_silence(AgentKind agent, HookEvent event) {
  using enum AgentTraits::Silence;
  switch (traits_of(agent).silence) {
    case nowhere:
      return false;
    case at_compactions:
      return event == HookEvent::pre_compact;
    case at_prompts:
      return event == HookEvent::user_prompt;
    case at_start_and_prompts:
      return event == HookEvent::user_prompt || event == HookEvent::session_start;
    case everywhere:
      break;
  }
  return true;
}

}  // namespace

std::string neutral_reply(AgentKind agent, HookEvent event) {
  if (wants_silence(agent, event)) return "";
  if (agent == AgentKind::antigravity_cli) {
    if (event == HookEvent::pre_tool_use) return "{\"decision\": \"allow\"}\n";
    if (event == HookEvent::stop) return "{\"decision\":\"\"}\n";
  }
  return "{}\n";
}

std::string context_reply(AgentKind agent, HookEvent event, std::string_view context,
                          std::string_view event_name) {
  // Behind a tool's answer, agents cut longer ones themselves, without a word.
  constexpr std::size_t most_characters = 10'000;
  const std::string text = event == HookEvent::post_tool_use ? clip_within(context, most_characters)
                                                             : std::string(context);
  const AgentTraits& traits = traits_of(agent);
  json::Value reply;
  switch (traits.reply) {
    case AgentTraits::Reply::specific:
      reply = {
          {"hookSpecificOutput",
           {{"hookEventName", name_in_reply(event, event_name)}, {"additionalContext", text}}}};
      break;
    case AgentTraits::Reply::plain:
      reply = {{traits.reply_member, text}};
      break;
    case AgentTraits::Reply::steps:
      reply = {{"injectSteps", json::Array{{{"systemMessage", {{"systemMessage", text}}}}}}};
      break;
  }
  return json::write(reply) + "\n";
}

}  // namespace orvane::cli
