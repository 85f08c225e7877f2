/*
 * Withdraws one open handoff, named by its exact id, from the resolved project. A read first finds
 * the row under the caller's visibility, and only an open one goes on to admission and the write.
 * A handoff in another state is not an error: the answer then carries cancelled as false and the
 * state that was read.
 */
#include "mcp/handoff_tools.h"
#include "mcp/page_tools.h"
#include "mcp/tools.h"

namespace orvane::mcp {
namespace {

struct HandoffCancelArgs {
  std::optional<bool> any_owner;
  std::string handoff_id;
  std::optional<std::string> project;
  std::optional<std::string> workspace;

  static const record::Table& table() {
    using A = HandoffCancelArgs;
    static const auto table = record::Table::of<A>(
        "HandoffCancelArgs",
        {
            record::optional<&A::any_owner>("any_owner")
                .says("Cancel even when the handoff belongs to another operator. Off by\n"
                      "default; requires the same authority as other cross-operator actions."),
            record::required<&A::handoff_id>("handoff_id")
                .alias("id")
                .says("Exact handoff id returned by `memory_handoff_begin`. Required so this\n"
                      "tool only discards a handoff the agent can identify."),
            record::optional<&A::project>("project").says(
                "Project to cancel within. Session-aware clients may omit it for the\n"
                "current project. Static MCP clients must pass it together with\n"
                "`workspace` for every project-scoped call."),
            record::optional<&A::workspace>("workspace")
                .says("Workspace to cancel within, together with `project`. Session-aware\n"
                      "clients may omit both for the current project; static MCP clients must\n"
                      "pass both."),
        });
    return table;
  }
};

json::Value cancel(const HandoffCancelArgs& args, ToolContext& context) {
  const Uuid id = handoff_id(args.handoff_id);
  const ResolvedScope scope = project_to_write({args.workspace, args.project}, context).scope;
  const OwnerVisibility visibility = handoffs_of(args.any_owner.value_or(false), context);
  const auto found = context.store.read(
      [&](db::Connection& db) { return handoffs::find(db, scope.ids, id, visibility); });
  // A handoff in another project and one hidden by ownership give the same message, so the caller
  // is not told which applies.
  if (!found) {
    throw Error(Error::invalid_params,
                "handoff not found in the resolved project or not visible to this operator");
  }

  // Stays false when the handoff is no longer open, in which case neither admission nor the write
  // takes place.
  bool is_cancelled = false;
  if (found->state == HandoffState::open) {
    const AdmissionContext admitted = admit(AdmissionOp::handoff_cancel, scope, context);
    // The write is given the scope and visibility again, because the row may have changed since
    // the read. Its result, not the earlier state, decides whether notify runs.
    is_cancelled = context.store.write("cancel_handoff", [&](db::Connection& db) {
      return handoffs::cancel(db, scope.ids, id, visibility, now_micros());
    });
    if (is_cancelled) context.admission.notify(admitted);
  }
  // A cancelled handoff is reported as expired. Otherwise the state comes from the read above, not
  // from a second look after the write.
  return {{"handoff_id", id.text()},
          {"cancelled", is_cancelled},
          {"state", record::name(is_cancelled ? HandoffState::expired : found->state)}};
}

}  // namespace

Tool memory_handoff_cancel() {
  return Tool::of<HandoffCancelArgs>("memory_handoff_cancel", "Cancel handoff",
                                     {.destroys = true, .repeats_harmlessly = true}, cancel);
}

}  // namespace orvane::mcp
