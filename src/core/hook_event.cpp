/*
 * Holds the table that ties each `HookEvent` to its own name and to the spellings under which
 * agents report it. Several reported events may fall together in one of ours: `Interrupt`,
 * `StopFailure` and `TaskComplete` all count as `stop`, and `PostToolUseFailure` as
 * `post_tool_use`.
 */
#include "core/hook_event.h"

namespace orvane {

// The argument's value is not read; its type picks this overload, as `Language` picks another one
// for its own table. The first call builds the table, and later calls return the same object.
const record::Names& names_of(HookEvent) {
  using enum HookEvent;
  static const record::Names names("HookEvent", {
      {session_start, "session-start",
       {"session_start", "SessionStart", "sessionStart", "agentSpawn", "on_session_start",
        "TaskStart", "TaskResume"}},
      {user_prompt, "user-prompt",
       {"user_prompt", "BeforeAgent", "UserPromptSubmit", "user-prompt-submit", "user_prompt_submit",
        "beforeSubmitPrompt", "userPromptSubmit", "pre_llm_call"}},
      {pre_tool_use, "pre-tool-use",
       {"pre_tool_use", "PreToolUse", "preToolUse", "BeforeTool", "beforeTool", "pre_tool_call",
        "backfill.tool_call"}},
      {post_tool_use, "post-tool-use",
       {"post_tool_use", "PostToolUse", "postToolUse", "AfterTool", "PostToolUseFailure",
        "postToolUseFailure", "afterTool", "post_tool_call", "backfill.tool_result"}},
      {pre_compact, "pre-compact", {"pre_compact", "PreCompact", "preCompact", "PreCompress"}},
      {post_compaction, "post-compaction", {"post_compaction", "PostCompaction"}},
      {notification, "notification", {"Notification"}},
      {stop, "stop",
       {"Stop", "Interrupt", "interrupt", "AfterAgent", "StopFailure", "stop-failure", "stop_failure", "on_session_end",
        "TaskComplete", "TaskCancel", "TaskError", "backfill.assistant-message"}},
      {session_end, "session-end",
       {"session_end", "SessionEnd", "sessionEnd", "on_session_finalize", "SessionShutdown"}},
      {subagent_start, "subagent-start",
       {"subagent_start", "SubagentStart", "subagentStart", "specialistStart"}},
      {subagent_stop, "subagent-stop",
       {"subagent_stop", "SubagentStop", "subagentStop", "subagent-end", "SubagentEnd", "specialistStop"}},
      {other, "other"},
  });
  return names;
}

}  // namespace orvane
