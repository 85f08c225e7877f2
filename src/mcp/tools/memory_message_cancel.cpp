/*
 * Retracts messages that a project has sent and that are still pending, either one by its id or
 * the whole outbox. The id is converted and the sending project resolved before Mailbox cancels on
 * behalf of the caller.
 */
#include <fmt/format.h>

#include "base/text.h"
#include "mcp/handoff_tools.h"
#include "mcp/page_tools.h"
#include "mcp/tools.h"
#include "wiki/mailbox.h"

namespace orvane::mcp {
namespace {

struct MessageCancelArgs {
  std::optional<std::string> message_id;
  std::optional<std::string> project;
  std::optional<std::string> workspace;

  static const record::Table& table() {
    using A = MessageCancelArgs;
    static const auto table = record::Table::of<A>(
        "MessageCancelArgs",
        {
            record::optional<&A::message_id>("message_id")
                .alias("id")
                .says("Exact message id to retract. Omit to cancel EVERY still-pending message\n"
                      "this project has sent (clear the outbox — \"I gave up on those\")."),
            record::optional<&A::project>("project").says(
                "Sender project whose outbox to cancel from. Session-aware clients may\n"
                "omit it for the current project. Static MCP clients must pass it together\n"
                "with `workspace`."),
            record::optional<&A::workspace>("workspace").says("Workspace of the outbox, together with `project`."),
        });
    return table;
  }
};

json::Value cancel(const MessageCancelArgs& args, ToolContext& context) {
  // A missing id selects the whole outbox. One that is given, even if blank, goes through
  // message_id and is not taken as missing here.
  const auto id = args.message_id ? std::optional(message_id(*args.message_id)) : std::nullopt;
  // Without an id the call clears an entire outbox, so a wrong project would lose unrelated mail.
  // These words name the action and tell the caller how to name the right project.
  constexpr Certainty wanted{"cancel the outbox of", "Pass workspace and project to name the sending project."};
  const ResolvedScope sender = project_to_write({args.workspace, args.project}, context, {.wanted = wanted}).scope;
  return {{"cancelled",
           Mailbox(context.store, context.admission, context.sanitizer).cancel(sender, id, context.caller)}};
}

}  // namespace

Tool memory_message_cancel() {
  return Tool::of<MessageCancelArgs>("memory_message_cancel", "Cancel project messages",
                                     {.destroys = true, .repeats_harmlessly = true}, cancel);
}

}  // namespace orvane::mcp
