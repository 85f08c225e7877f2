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

bool Subagents::sent(const Event& event) {
  if (event.session.empty() && event.kind != HookEvent::session_start) return false;
  const std::lock_guard lock(lock_);
  if (is_of_subagent(event)) {
    if (!shares_session(event.agent)) sessions_.get_or_add(event.session, true);
    return true;
  }
  if (!sessions_.find(event.session)) return false;
  if (event.kind == HookEvent::session_end) sessions_.erase(event.session);
  return true;
}

}  // namespace orvane::hooks
