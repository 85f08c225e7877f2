#include "hooks/subagents.h"

#include "core/agents/payload.h"

namespace orvane::hooks {
namespace {

bool is_of_subagent(const Event& event) {
  return event.kind == HookEvent::subagent_start || event.kind == HookEvent::subagent_stop ||
         is_subagent_payload(event.agent, event.payload);
}

bool shares_session(AgentKind agent) {
  switch (agent) {
    case AgentKind::claude_code:
    case AgentKind::codex:
    case AgentKind::kimi_code:
    case AgentKind::codebuddy:
    case AgentKind::cline:
    case AgentKind::qwen_code: return true;
    default: return false;
  }
}

}  // namespace

Subagents::Sender Subagents::sender(const Event& event) {
  using enum Sender;
  if (event.session.empty() && event.kind != HookEvent::session_start) return other;
  const std::lock_guard lock(lock_);
  const bool is_known = sessions_.find(event.session);
  if (is_of_subagent(event)) {
    if (shares_session(event.agent) || is_known) return subagent;
    sessions_.get_or_add(event.session, true);
    return subagent_with_session;
  }
  if (!is_known) return other;
  if (event.kind == HookEvent::session_end) sessions_.erase(event.session);
  return subagent;
}

}  // namespace orvane::hooks
