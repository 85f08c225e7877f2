// What the tools for handoffs, and those for messages between projects, have in common.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "mcp/tool_context.h"
#include "store/sessions/handoffs.h"
#include "store/sessions/latest_work.h"

namespace orvane::mcp {

// Whose handoffs a call is about: those of the caller and of nobody or, if an operator asks for
// them, all.
OwnerVisibility handoffs_of(bool any_owner, const ToolContext& context);

struct CallingAgent {
  AgentKind kind = AgentKind::other;
  std::optional<Uuid> session{};
  bool is_guest = false;                   // the session began in another project
  std::optional<std::string> directory{};  // of a session that did not
};
CallingAgent calling_agent(db::Connection& db, const Scope& project, const ToolContext& context);

Uuid handoff_id(std::string_view text);
// Nothing where none is named. `refusal` is for names that no agent has.
std::optional<AgentKind> agent_named(const std::optional<std::string>& name, const char* refusal);
Uuid message_id(std::string_view text);

// With what its session was asked for afterwards, if that is more.
json::Value json_of(db::Connection& db, const handoffs::Handoff& handoff, const OwnerVisibility& viewer);

// Adds the latest work to the answer, if it was cut off or still goes on and is newer than this handoff.
void tell_unfinished_work(json::Object& answer, db::Connection& db, const sessions::Outlook& outlook,
                          const handoffs::Handoff* newest);

// Asks the webhooks. They are told by `context.admission.notify` when it is done.
AdmissionContext admit(AdmissionOp op, const ResolvedScope& scope, const ToolContext& context);

}  // namespace orvane::mcp
