/*
 * Builds the text that a hook prints for its agent: neutral_reply() when there is nothing to tell,
 * context_reply() when the agent should get a text. Both go by the agent's traits, since agents
 * differ in the JSON they accept and in where they want no output at all. Apart from that silence,
 * a reply is one JSON object and a newline.
 */
#include "cli/hook/reply.h"

#include "base/json.h"
#include "base/text.h"
#include "core/agents/traits.h"

namespace orvane::cli {
namespace {

// Agents cut longer ones themselves, without a word.
std::string for_tool(std::string_view context) {
  constexpr std::size_t most_characters = 10'000;
  constexpr std::string_view ending = "\n[truncated]";
  if (text::count_code_points(context) <= most_characters) return std::string(context);
  std::string result;
  // Counting starts at the length of the ending, so that both together come to the limit: 12
  // characters of ending leave 9,988 of the text, 10,000 in all. The ending is ASCII, so its bytes
  // are its code points.
  for (std::size_t i = ending.size(); i < most_characters; ++i)
    text::append_code_point(result, text::next_code_point(context));
  return result.append(ending);
}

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
      // Failed calls come under the same kind, so the told name decides. Anything else that was
      // told, even nothing, becomes the usual name.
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
  // Silence goes before the agent's own forms below: such an agent gets not even a newline.
  if (wants_silence(agent, event)) return "";
  if (agent == AgentKind::antigravity_cli) {
    if (event == HookEvent::pre_tool_use) return "{\"decision\": \"allow\"}\n";
    if (event == HookEvent::stop) return "{\"decision\":\"\"}\n";
  }
  return "{}\n";
}

std::string context_reply(AgentKind agent, HookEvent event, std::string_view context,
                          std::string_view event_name) {
  // Shortened after tools alone; at other events the text goes out whole.
  const std::string text =
      event == HookEvent::post_tool_use ? for_tool(context) : std::string(context);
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
