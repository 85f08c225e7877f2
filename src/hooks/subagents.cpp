#include "hooks/subagents.h"

#include "core/agents/payload.h"
#include "core/agents/traits.h"

namespace orvane::hooks {
namespace {

bool is_of_subagent(const Event& event) {
  return event.kind == HookEvent::subagent_start || event.kind == HookEvent::subagent_stop ||
         is_subagent_payload(event.agent, event.payload);
}

bool works_in_parents_session(AgentKind agent) {
  return traits_of(agent).subagents != AgentTraits::Subagents::own_session;
}

}  // namespace

Subagents::Sender Subagents::sender(const Event& event) {
  using enum Sender;
  if (event.session.empty() && event.kind != HookEvent::session_start) return other;
  const std::lock_guard lock(lock_);
  const bool is_known = sessions_.find(event.session);
  if (is_of_subagent(event)) {
    if (works_in_parents_session(event.agent) || is_known) return subagent;
    sessions_.get_or_add(event.session, true);
    return subagent_with_session;
  }
  if (!is_known) return other;
  if (event.kind == HookEvent::session_end) sessions_.erase(event.session);
  return subagent;
}

}  // namespace orvane::hooks
