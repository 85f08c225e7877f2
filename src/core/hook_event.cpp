#include "core/hook_event.h"

namespace orvane {

const record::Names& names_of(HookEvent) {
  using enum HookEvent;
  static const record::Names names("HookEvent", {
      {session_start, "session-start", {"session_start", "SessionStart", "sessionStart"}},
      {user_prompt, "user-prompt",
       {"user_prompt", "BeforeAgent", "UserPromptSubmit", "user-prompt-submit", "user_prompt_submit",
        "beforeSubmitPrompt"}},
      {pre_tool_use, "pre-tool-use", {"pre_tool_use", "PreToolUse", "preToolUse", "BeforeTool"}},
      {post_tool_use, "post-tool-use",
       {"post_tool_use", "PostToolUse", "postToolUse", "AfterTool", "PostToolUseFailure",
        "postToolUseFailure"}},
      {pre_compact, "pre-compact", {"pre_compact", "PreCompact", "preCompact", "PreCompress"}},
      {post_compaction, "post-compaction", {"post_compaction", "PostCompaction"}},
      {notification, "notification", {"Notification"}},
      {stop, "stop",
       {"Stop", "Interrupt", "interrupt", "AfterAgent", "StopFailure", "stop-failure", "stop_failure"}},
      {session_end, "session-end", {"session_end", "SessionEnd", "sessionEnd"}},
      {subagent_start, "subagent-start", {"subagent_start", "SubagentStart", "subagentStart"}},
      {subagent_stop, "subagent-stop",
       {"subagent_stop", "SubagentStop", "subagentStop", "subagent-end", "SubagentEnd"}},
      {other, "other"},
  });
  return names;
}

}  // namespace orvane
