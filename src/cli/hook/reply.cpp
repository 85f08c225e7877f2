#include "cli/hook/reply.h"

#include "base/json.h"
#include "base/text.h"

namespace orvane::cli {
namespace {

// Agents cut longer ones themselves, without a word.
std::string for_tool(std::string_view context) {
  constexpr std::size_t most_characters = 10'000;
  constexpr std::string_view ending = "\n[truncated]";
  if (text::count_code_points(context) <= most_characters) return std::string(context);
  std::string result;
  for (std::size_t i = ending.size(); i < most_characters; ++i)
    text::append_code_point(result, text::next_code_point(context));
  return result.append(ending);
}

}  // namespace

std::string neutral_reply(AgentKind agent, HookEvent event) {
  using enum AgentKind;
  const bool is_prompt = event == HookEvent::user_prompt;
  switch (agent) {
    case muse:
    case codebuddy:
    case workbuddy:
    case ibm_bob:
    case qwen_code:
    case qoder:
      if (is_prompt || event == HookEvent::session_start) return "";
      break;
    case kiro_cli:
      return "";
    case kimi_code:
      if (is_prompt) return "";
      break;
    case antigravity_cli:
      if (event == HookEvent::pre_tool_use) return "{\"decision\": \"allow\"}\n";
      if (event == HookEvent::stop) return "{\"decision\":\"\"}\n";
      break;
    default:
      break;
  }
  return "{}\n";
}

std::string context_reply(AgentKind agent, HookEvent event, std::string_view context) {
  const auto specific = [&](std::string_view name, std::string_view text) -> json::Value {
    return {{"hookSpecificOutput", {{"hookEventName", name}, {"additionalContext", text}}}};
  };
  json::Value reply;
  if (event == HookEvent::user_prompt)
    reply = specific("UserPromptSubmit", context);
  else if (event == HookEvent::subagent_start)
    reply = specific("SubagentStart", context);
  else if (event == HookEvent::post_tool_use)
    reply = specific("PostToolUse", for_tool(context));
  else if (agent == AgentKind::copilot_cli)
    reply = {{"additionalContext", context}};
  else if (agent == AgentKind::antigravity_cli)
    reply = {{"injectSteps", json::Array{{{"systemMessage", {{"systemMessage", context}}}}}}};
  else
    reply = specific("SessionStart", context);
  return json::write(reply) + "\n";
}

}  // namespace orvane::cli
