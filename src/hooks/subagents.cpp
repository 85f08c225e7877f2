#include "hooks/subagents.h"

#include "core/agents/payload.h"
#include "core/agents/traits.h"

namespace orvane::hooks {
namespace {

bool is_of_subagent(const Event& event) {
  return event.kind == HookEvent::subagent_start || event.kind == HookEvent::subagent_stop ||
         is_subagent_payload(event.agent, event.payload);
}

// Also the agents that give subagents a session of their own report in that of the parent whom it sends out.
bool is_in_parents_session(const Event& event) {
  const std::string_view subagent = json::text_of(event.payload, "subagentId");
  return traits_of(event.agent).subagents != AgentTraits::Subagents::own_session ||
         (!subagent.empty() && subagent != event.session);
}

}  // namespace

Subagents::Sender Subagents::sender(const Event& event) {
  using enum Sender;
  if (event.session.empty() && event.kind != HookEvent::session_start) return other;
  const std::lock_guard lock(lock_);
  const bool is_known = sessions_.find(event.session);
  if (is_of_subagent(event)) {
    if (is_in_parents_session(event) || is_known) return subagent;
    sessions_.get_or_add(event.session, true);
    return subagent_with_session;
  }
  if (!is_known) return other;
  if (event.kind == HookEvent::session_end) sessions_.erase(event.session);
  return subagent;
}

}  // namespace orvane::hooks
