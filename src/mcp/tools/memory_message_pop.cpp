/*
 * Takes one message out of a project's inbox and hands it to the calling agent. The arguments and
 * the project are settled first, then a read identifies the caller, and the resulting Reader tells
 * Mailbox who is receiving. The reader must be filled before the pop, since it is what the pop is
 * given to match addressed mail.
 */
#include <fmt/format.h>

#include "base/text.h"
#include "mcp/handoff_tools.h"
#include "mcp/page_tools.h"
#include "mcp/tools.h"
#include "wiki/mailbox.h"

namespace orvane::mcp {
namespace {

struct MessagePopArgs {
  std::optional<std::string> agent;
  std::optional<std::string> message_id;
  std::optional<std::string> project;
  std::optional<std::string> workspace;

  static const record::Table& table() {
    using A = MessagePopArgs;
    static const auto table = record::Table::of<A>(
        "MessagePopArgs",
        {
            record::optional<&A::agent>("agent").says(
                "Harness receiving addressed mail (e.g. `codex` or `claude-code`).\n"
                "Omit when session metadata identifies it; unknown callers receive shared mail only."),
            record::optional<&A::message_id>("message_id")
                .alias("id")
                .says("Exact message id from `memory_message_list`. When set, pops that message;\n"
                      "omit to pop the oldest pending message in this project's inbox."),
            record::optional<&A::project>("project").says(
                "Project whose inbox to pop from. Session-aware clients may omit it for\n"
                "the current project. Static MCP clients must pass it together with\n"
                "`workspace`."),
            record::optional<&A::workspace>("workspace").says("Workspace of the inbox, together with `project`."),
        });
    return table;
  }
};

json::Value pop(const MessagePopArgs& args, ToolContext& context) {
  const auto id = args.message_id ? std::optional(message_id(*args.message_id)) : std::nullopt;
  // Popping removes mail, so a wrong project would lose someone else's message; the text tells the
  // caller where to find the right names.
  constexpr Certainty wanted{"pop from", "Pass workspace and project (the SessionStart inbox notice and memory_briefing name them)."};
  const ResolvedScope scope = project_to_write({args.workspace, args.project}, context, {.wanted = wanted}).scope;
  const auto said = agent_named(args.agent, "unknown receiving agent");
  messages::Reader reader{.viewer = context.viewer};
  context.store.read([&](db::Connection& db) {
    const CallingAgent caller = calling_agent(db, scope.ids, context);
    // What the session reveals wins over the argument, which counts only when the kind is other. A
    // session known as claude-code that passes codex stays claude-code, while an unknown caller
    // passing codex is treated as codex. With neither, the kind remains other.
    reader.agent = caller.kind == AgentKind::other && said ? *said : caller.kind;
    reader.session = caller.session;
  });
  // Where the server does not tell operators apart, user is left unset.
  if (context.auth.distinguishes_operators()) reader.user = context.caller.actor.identity_key();
  const auto message =
      Mailbox(context.store, context.admission, context.sanitizer).pop(reader, scope, id, context.caller, context.stop);
  // Having no message to pop is a normal result, not an error. The security notice is sent only
  // along with a message.
  if (!message) return {{"message", nullptr}};
  return {{"message", record::to_json(*message)}, {"security_notice", messages::security_notice}};
}

}  // namespace

Tool memory_message_pop() {
  return Tool::of<MessagePopArgs>("memory_message_pop", "Pop project message", {.destroys = true}, pop);
}

}  // namespace orvane::mcp
