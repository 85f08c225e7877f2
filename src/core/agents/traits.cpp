#include "core/agents/traits.h"

#include <algorithm>

#include "core/agents/agent.h"

namespace orvane {
namespace {

using enum AgentKind;
using Reply = AgentTraits::Reply;
using Silence = AgentTraits::Silence;
using Subagents = AgentTraits::Subagents;

constexpr AgentTraits differing[] = {
    {.agent = open_code,
     .listens_at_prompts = true,
     .forgets_answers = true,
     .tells_answer = true,
     .exit_code = "metadata.exit"},
    // What it is told at the start stands before the first prompt, and both are gone when it goes on with the session.
    {.agent = gemini_cli,
     .listens_from = HookEvent::user_prompt,
     .names_calls = false,
     .tool_output = "tool_response.llmContent",
     .exit_code = "tool_response.llmContent",
     .before_exit_code = "\nExit Code: "},
    {.agent = openclaw, .exit_code = "exitCode"},
    {.agent = antigravity_cli, .reply = Reply::steps, .tells_answer = true},
    {.agent = pi, .tells_answer = true},
    {.agent = crush, .listens_from = std::nullopt, .forgets_answers = true},
    {.agent = grok,
     .listens_from = HookEvent::post_tool_use,
     .tool_output = "tool_response.output_for_prompt tool_response.FileContent.raw_output "
                    "tool_response.Content.content tool_response.stdout "
                    "tool_response.output.OkayOutput tool_response.output",
     .exit_code = "tool_response.exit_code"},
    {.agent = zero, .listens_from = std::nullopt},
    {.agent = devin, .directory_variable = "DEVIN_PROJECT_DIR", .names_sessions = false},
    {.agent = kimi_code,
     .listens_from = HookEvent::user_prompt,
     .prints_answers = true,
     .reply = Reply::plain,
     .reply_member = "message",
     .silence = Silence::at_prompts,
     .subagents = Subagents::parents_session,
     .tool_output = "tool_output error.message"},
    {.agent = kiro_cli, .silence = Silence::everywhere},
    {.agent = command_code, .listens_at_prompts = true},
    {.agent = hermes,
     .listens_from = HookEvent::user_prompt,
     .listens_at_prompts = true,
     .reply = Reply::plain,
     .reply_member = "context",
     .exit_code = "extra.result",
     .before_exit_code = "\"exit_code\": "},
    {.agent = pool, .listens_from = std::nullopt},
    {.agent = zcode, .names_sessions = false},
    {.agent = copilot_cli,
     .forgets_answers = true,
     .reply = Reply::plain,
     .reply_member = "additionalContext",
     .subagents = Subagents::named_parent,
     .names_calls = false,
     .tool_output = "tool_result.text_result_for_llm",
     .exit_code = "tool_result.text_result_for_llm",
     .before_exit_code = " completed with exit code "},
    {.agent = droid, .tells_compaction = true},
    {.agent = muse, .silence = Silence::at_start_and_prompts},
    {.agent = codebuddy,
     .silence = Silence::at_start_and_prompts,
     .directory_variable = "CODEBUDDY_PROJECT_DIR",
     .subagents = Subagents::parents_session,
     .tool_output = "tool_response.error tool_response.stdout",
     .exit_code = "tool_response.exitCode"},
    {.agent = workbuddy, .silence = Silence::at_start_and_prompts},
    {.agent = ibm_bob, .silence = Silence::at_start_and_prompts},
    {.agent = dsh, .listens_from = std::nullopt},
    {.agent = cline,
     .listens_from = HookEvent::pre_tool_use,
     .reply = Reply::plain,
     .reply_member = "contextModification",
     .subagent_marks = "parent_agent_id",
     .subagents = Subagents::parents_session,
     .tool_output = "tool_result.output.result tool_result.output.error tool_result.output "
                    "postToolUse.result"},
    {.agent = qwen_code,
     .listens_at_prompts = true,
     .silence = Silence::at_start_and_prompts,
     .directory_variable = "QWEN_PROJECT_DIR",
     .subagents = Subagents::parents_session,
     .tool_output = "tool_response.llmContent",
     .exit_code = "tool_response.llmContent",
     .before_exit_code = "\nExit Code: "},
    {.agent = qoder,
     .listens_at_prompts = true,
     .silence = Silence::at_start_and_prompts,
     .directory_variable = "QODER_PROJECT_DIR"},
    {.agent = other, .listens_from = std::nullopt},
};

constexpr AgentTraits usual{.agent = other};

}  // namespace

const AgentTraits& traits_of(AgentKind agent) {
  for (const Agent* each : {&claude_code_agent, &codex_agent})
    if (each->traits.agent == agent) return each->traits;
  const auto* row = std::ranges::find(differing, agent, &AgentTraits::agent);
  return row == std::end(differing) ? usual : *row;
}

}  // namespace orvane
