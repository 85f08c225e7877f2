/*
 * Shows one page of a project's inbox or outbox without removing messages. The box, the paging id
 * and the limit are checked before the store is opened, then the scope and the messages are read
 * together. When the project was guessed and not named, the answer also says which one was used
 * and how to ask for another, so that an empty or odd list is not mistaken for the right mailbox.
 */
#include <algorithm>
#include <fmt/format.h>

#include "base/text.h"
#include "mcp/handoff_tools.h"
#include "mcp/page_tools.h"
#include "mcp/tools.h"
#include "wiki/mailbox.h"

namespace orvane::mcp {
namespace {

struct MessageListArgs {
  std::optional<std::string> box;
  std::optional<std::uint32_t> limit;
  std::optional<std::string> after_id;
  std::optional<std::string> project;
  std::optional<std::string> workspace;

  static const record::Table& table() {
    using A = MessageListArgs;
    static const auto table = record::Table::of<A>(
        "MessageListArgs",
        {
            record::optional<&A::box>("box").says(
                "Which side of the mailbox to list: `\"inbox\"` (mail addressed to this\n"
                "project — what you can pop; the default) or `\"outbox\"` (mail this\n"
                "project has sent and can still cancel)."),
            record::optional<&A::limit>("limit").says("Maximum messages to return (clamped to 1..=200, default 50)."),
            record::optional<&A::after_id>("after_id")
                .says("Page after this message id. Pass the id of the last message from the\n"
                      "previous page; omit it for the first page. An unknown or foreign id\n"
                      "returns an empty page instead of another project's mail."),
            record::optional<&A::project>("project").says(
                "Project whose mailbox to read. Session-aware clients may omit it for the\n"
                "current project. Static MCP clients must pass it together with\n"
                "`workspace` for every project-scoped call."),
            record::optional<&A::workspace>("workspace").says("Workspace of the mailbox, together with `project`."),
        });
    return table;
  }
};

// Missing, empty and blank all mean the inbox. Surrounding blanks are trimmed but case matters, so
// "Outbox" is refused.
messages::Box box_of(const MessageListArgs& args) {
  // The empty string_view in the second branch makes the whole conditional a string_view, so no
  // temporary string is created for trim to look at.
  const std::string_view box = text::trim(args.box ? *args.box : std::string_view());
  if (box.empty() || box == "inbox") return messages::Box::inbox;
  if (box == "outbox") return messages::Box::outbox;
  throw Error(Error::invalid_params, fmt::format("box must be \"inbox\" or \"outbox\", got {}", text::quoted(box)));
}

json::Value list(const MessageListArgs& args, ToolContext& context) {
  const messages::Box box = box_of(args);
  const std::string_view after_text = text::trim(args.after_id ? *args.after_id : std::string_view());
  const auto after = Uuid::parse(after_text);
  // Only text that is present and unreadable as an id is an error; a missing or blank after_id
  // asks for the first page.
  if (!after_text.empty() && !after)
    throw Error(Error::invalid_params, fmt::format("after_id must be a message id: {} is none", after_text));
  // A missing limit gives 50, 0 becomes 1 and 1000 becomes 200.
  const std::uint32_t limit = std::clamp(args.limit.value_or(50), 1u, 200u);
  return context.store.read([&](db::Connection& db) -> json::Value {
    const ResolvedScope scope = scope_to_read(db, args, context);
    json::Object answer;
    // These three keys appear only for a guessed scope, so a client can take their absence to mean
    // that the project was not guessed.
    if (is_guessed(scope)) {
      const std::string_view source = record::name(scope.source);
      answer["resolved_scope"] = {{"workspace", scope.workspace}, {"project", scope.project}};
      answer["scope_source"] = source;
      answer["hint"] = fmt::format(
          "This mailbox ({}) was resolved by {} scope, not named explicitly, so it may be another project's. A SessionStart "
          "notice or memory_briefing count names the project it is for; re-run with that workspace and project explicitly.",
          scope.label(), source);
    }
    // Set for both kinds of scope, so a guessed mailbox is still listed and the hint merely
    // accompanies it.
    answer["messages"] = record::to_json(messages::list(db, scope.ids, box, context.viewer, limit, after));
    return answer;
  });
}

}  // namespace

Tool memory_message_list() {
  return Tool::of<MessageListArgs>("memory_message_list", "List project messages", reads, list);
}

}  // namespace orvane::mcp
