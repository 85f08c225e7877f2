/*
 * Claims one open handoff for the calling agent and returns its content. The project and the
 * receiver are worked out first, then a read picks a candidate, admission is asked, and a separate
 * write claims that candidate by id. Because another caller can take the row between the read and
 * the write, a claim that comes back empty is treated like finding no candidate. In both cases the
 * answer says whether the agent's own session already has the handoff, and may add word of
 * unfinished work.
 */
#include "base/text.h"
#include "mcp/handoff_tools.h"
#include "mcp/page_tools.h"
#include "mcp/tools.h"

namespace orvane::mcp {
namespace {

struct HandoffAcceptArgs {
  std::optional<std::string> cwd;
  std::optional<bool> any_owner;
  std::optional<std::string> project;
  std::optional<std::string> workspace;
  std::optional<std::string> handoff_id;

  static const record::Table& table() {
    using A = HandoffAcceptArgs;
    static const auto table = record::Table::of<A>(
        "HandoffAcceptArgs",
        {
            record::optional<&A::cwd>("cwd").says(
                "Set the receiving cwd so automatic handoffs from that directory or a\n"
                "path-boundary ancestor are eligible. **Omit this unless the user explicitly\n"
                "asks about a handoff from a *different* directory**: by default the call\n"
                "scopes to the current project, and the session-start hook usually fetches\n"
                "the handoff into your context beforehand."),
            record::optional<&A::any_owner>("any_owner")
                .says("Also consider handoffs that belong to OTHER operators. Off by default:\n"
                      "on a shared server you only see your own plus the ones published to the\n"
                      "whole project. Use this for recovery (\"somebody left a baton here and\n"
                      "they are away\"), knowing it consumes their handoff."),
            record::optional<&A::project>("project").says(
                "Project to accept a handoff from. Session-aware clients may omit it for\n"
                "the current project. Static MCP clients must pass it together with\n"
                "`workspace` for every project-scoped call."),
            record::optional<&A::workspace>("workspace")
                .says("Workspace to accept from, together with `project`. Session-aware clients\n"
                      "may omit both for the current project; static MCP clients must pass both."),
            record::optional<&A::handoff_id>("handoff_id")
                .alias("id")
                .says("Exact open handoff id returned by `memory_handoff_list` or\n"
                      "`memory_handoff_begin`. When set, this call claims that row rather than\n"
                      "the latest eligible open handoff. Omit to keep the latest-open behavior."),
        });
    return table;
  }
};

// A missing id means the latest eligible handoff, but a blank one is refused. Treating blank as
// missing would consume a handoff the caller did not name.
std::optional<Uuid> asked_for(const HandoffAcceptArgs& args) {
  if (!args.handoff_id) return std::nullopt;
  if (!text::is_blank(*args.handoff_id)) return handoff_id(*args.handoff_id);
  throw Error(Error::invalid_params,
              "invalid handoff_id: it is blank; omit it to claim the latest eligible handoff");
}

// Whether the hook of the agent's own session was faster.
bool was_delivered(const std::optional<Uuid>& asked, const Scope& scope,
                   const ToolContext& context) {
  const auto accepted = context.store.read([&](db::Connection& db) {
    // A caller without a session of its own has no acceptance to look up, so the result is empty
    // and the function returns false.
    const auto own = context.own_session(db);
    return own ? handoffs::accepted_by(db, scope, *own) : std::nullopt;
  });
  // If an id was asked for, it must be the one the session accepted: asking for a second handoff
  // after the hook accepted a first gives false, and so none_pending. Without an id, whichever
  // handoff the session accepted counts.
  return accepted && (!asked || asked == accepted);
}

json::Value accept(const HandoffAcceptArgs& args, ToolContext& context) {
  const ResolvedScope scope = project_to_write({args.workspace, args.project}, context).scope;
  // The agent kind starts as other and is replaced inside the read below, since calling_agent
  // needs a database connection.
  handoffs::Receiver receiver{.scope = scope.ids,
                              .agent = AgentKind::other,
                              .visibility = handoffs_of(args.any_owner.value_or(false), context)};
  receiver.directory = given(args.cwd);
  const std::optional<Uuid> asked = asked_for(args);

  const auto found =
      context.store.read([&](db::Connection& db) -> std::optional<handoffs::Handoff> {
        const CallingAgent agent = calling_agent(db, scope.ids, context);
        // A guest's session goes into visitor and a regular one into session, so a call assigns
        // just one of the two fields.
        receiver.agent = agent.kind;
        (agent.is_guest ? receiver.visitor : receiver.session) = agent.session;
        const Micros now = now_micros();
        // An exact id bypasses the selection by next_for but not the can_accept check, so a named
        // handoff that this receiver may not take ends in the null answer.
        auto next = asked ? handoffs::find(db, scope.ids, *asked, receiver.visibility)
                          : handoffs::next_for(db, receiver, now);
        return next && handoffs::can_accept(db, *next, receiver, now) ? next : std::nullopt;
      });
  if (found) {
    // Admission comes before the write and only once there is a candidate; notify follows only a
    // claim that succeeded.
    const AdmissionContext admitted = admit(AdmissionOp::handoff_accept, scope, context);
    const json::Value accepted = context.store.write("accept_handoff", [&](db::Connection& db) {
      // The candidate is claimed by id with a fresh time. An empty result becomes a null value,
      // which skips the claimed answer and falls through to the code below.
      const auto handoff = handoffs::accept(db, found->id, receiver, now_micros());
      return handoff ? json_of(db, *handoff, receiver.visibility) : json::Value();
    });
    if (!accepted.is_null()) {
      context.admission.notify(admitted);
      return {{"handoff", accepted}, {"status", "claimed"}};
    }
  }
  const bool has_it = was_delivered(asked, scope.ids, context);
  json::Object answer = {{"handoff", nullptr}, {"status", has_it ? "consumed_by_hook" : "none_pending"}};
  // Unfinished work is mentioned only when the caller asked for whatever is next and its session
  // has not been served. A missed exact id gets the bare status.
  if (!has_it && !asked)
    context.store.read([&](db::Connection& db) {
      tell_unfinished_work(answer, db, receiver.outlook(), nullptr);
    });
  return answer;
}

}  // namespace

Tool memory_handoff_accept() {
  return Tool::of<HandoffAcceptArgs>("memory_handoff_accept", "Accept handoff", {.destroys = true},
                                     accept);
}

}  // namespace orvane::mcp
