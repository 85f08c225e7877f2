#include "cli/agents/hook_reply.h"

#include <gtest/gtest.h>

namespace orvane::cli {
namespace {

TEST(ReplyTest, EachAgentIsToldInTheFormThatItsModelReads) {
  using enum AgentKind;
  using Event = HookEvent;
  const struct {
    AgentKind agent;
    HookEvent event;
    const char* told;  // the agent's name for the event
    const char* reply;
  } cases[] = {
      {claude_code, Event::user_prompt, "UserPromptSubmit",
       R"({"hookSpecificOutput":{"hookEventName":"UserPromptSubmit","additionalContext":"x"}})"},
      {claude_code, Event::post_tool_use, "PostToolUseFailure",
       R"({"hookSpecificOutput":{"hookEventName":"PostToolUseFailure","additionalContext":"x"}})"},
      {gemini_cli, Event::session_start, "SessionStart",
       R"({"hookSpecificOutput":{"hookEventName":"SessionStart","additionalContext":"x"}})"},
      {grok, Event::post_tool_use, "PostToolUse",
       R"({"hookSpecificOutput":{"hookEventName":"PostToolUse","additionalContext":"x"}})"},
      {copilot_cli, Event::session_start, "SessionStart", R"({"additionalContext":"x"})"},
      {copilot_cli, Event::user_prompt, "UserPromptSubmit", R"({"additionalContext":"x"})"},
      {hermes, Event::user_prompt, "pre_llm_call", R"({"context":"x"})"},
      {cline, Event::pre_tool_use, "", R"({"contextModification":"x"})"},
      {antigravity_cli, Event::session_start, "",
       R"({"injectSteps":[{"systemMessage":{"systemMessage":"x"}}]})"},
  };
  for (const auto& c : cases)
    EXPECT_EQ(context_reply(c.agent, c.event, "x", c.told), c.reply + std::string("\n"))
        << record::name(c.agent) << " " << c.told;
}

TEST(ReplyTest, WithNothingToSayTheAgentGoesOn) {
  using enum AgentKind;
  using Event = HookEvent;
  const struct {
    AgentKind agent;
    HookEvent event;
    const char* reply;
  } cases[] = {
      {claude_code, Event::session_start, "{}\n"},
      {claude_code, Event::pre_compact, ""},
      {kiro_cli, Event::stop, ""},
      {kimi_code, Event::user_prompt, ""},
      {kimi_code, Event::session_start, "{}\n"},
      {codebuddy, Event::session_start, ""},
      {qwen_code, Event::user_prompt, ""},
      {qwen_code, Event::pre_tool_use, "{}\n"},
      {antigravity_cli, Event::stop, "{\"decision\":\"\"}\n"},
      {antigravity_cli, Event::pre_tool_use, "{\"decision\": \"allow\"}\n"},
  };
  for (const auto& c : cases)
    EXPECT_EQ(neutral_reply(c.agent, c.event), c.reply)
        << record::name(c.agent) << " " << record::name(c.event);
}

}  // namespace
}  // namespace orvane::cli
