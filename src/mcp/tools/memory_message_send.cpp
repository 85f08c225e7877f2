/*
 * Delivers a message from the calling project into another project's inbox. The arguments are
 * checked first and the sending scope is settled next; then one store read finds out who is
 * calling, resolves the recipient project and completes the draft. The draft goes to the mailbox
 * only after that read has returned, so a refused recipient or agent leaves no message behind. The
 * answer holds the message id and, where text had to be shortened, the names of the fields
 * concerned.
 */
#include <fmt/format.h>

#include "base/text.h"
#include "mcp/handoff_tools.h"
#include "mcp/page_tools.h"
#include "mcp/tools.h"
#include "wiki/mailbox.h"

namespace orvane::mcp {
namespace {

// The table ties the JSON argument names to these fields and carries the help text that callers
// see. The limits on length named there are not checked by send itself, which learns from the
// mailbox's result what was cut.
struct MessageSendArgs {
  std::string to_workspace;
  std::string to_project;
  std::optional<std::string> to_agent;
  std::string body;
  std::optional<std::string> subject;
  messages::Nature nature = messages::Nature::unknown;
  std::optional<std::string> evidence;
  std::optional<std::string> from_agent;
  std::optional<std::string> from_project;
  std::optional<std::string> from_workspace;

  static const record::Table& table() {
    using A = MessageSendArgs;
    static const auto table = record::Table::of<A>(
        "MessageSendArgs",
        {
            record::required<&A::to_workspace>("to_workspace")
                .says("Recipient workspace. REQUIRED — names the other project's inbox to\n"
                      "deliver into. Must already exist (an agent must have run there at least\n"
                      "once); an unknown recipient is rejected rather than creating a dead\n"
                      "inbox nobody reads."),
            record::required<&A::to_project>("to_project")
                .says("Recipient project, together with `to_workspace`. REQUIRED."),
            record::optional<&A::to_agent>("to_agent").says(
                "Optional harness that alone may claim the message (`codex`, `grok`,\n"
                "`claude-code`, ...). Other harnesses in the recipient project cannot\n"
                "pop it, even by id. Omit for shared project mail. The harness must\n"
                "have at least one registered session in the recipient project."),
            record::required<&A::body>("body").says(
                "The message body: the request for the recipient agent. Compose a\n"
                "self-contained prompt — the recipient works from this alone, without\n"
                "your project's context. Capped at 8000 chars; split longer content\n"
                "across several messages."),
            record::optional<&A::subject>("subject").says(
                "Optional one-line subject shown in the recipient's inbox listing.\n"
                "Capped at 200 chars."),
            record::defaulted<&A::nature>("nature").says(
                "How the sender knows the claim: `unknown` (default), `measured`,\n"
                "`reported`, or `inferred`. A measured claim requires `evidence`."),
            record::optional<&A::evidence>("evidence").says(
                "Supporting evidence such as a query, `file:line`, or source message id.\n"
                "Required and non-empty when `nature` is `measured`.\n"
                "Capped at 1000 chars."),
            record::optional<&A::from_agent>("from_agent").says(
                "Sender harness, for static MCP clients whose session the server cannot\n"
                "see. Ignored when the caller's own session already records its harness."),
            record::optional<&A::from_project>("from_project")
                .alias("project")
                .says("Sender project override. Session-aware clients may omit it to send from\n"
                      "the current project. Static MCP clients pass it with `from_workspace` to\n"
                      "name the sending project explicitly."),
            record::optional<&A::from_workspace>("from_workspace")
                .alias("workspace")
                .says("Sender workspace override, together with `from_project`."),
        });
    return table;
  }
};

// A missing or blank to_agent means shared project mail, so " codex " is read as codex and "  "
// counts as not given. A name that parses to AgentKind::other is refused here and not treated as
// shared mail, because a typing mistake would otherwise widen the circle of those who may claim
// the message.
std::optional<AgentKind> recipient(const MessageSendArgs& args) {
  const std::string_view name = text::trim(args.to_agent ? *args.to_agent : std::string_view());
  if (name.empty()) return std::nullopt;
  const AgentKind kind = parse_agent_kind(std::string(name));
  if (kind == AgentKind::other)
    throw Error(Error::invalid_params,
                "unknown to_agent: name a registered harness such as codex, grok or claude-code");
  return kind;
}

json::Value send(const MessageSendArgs& args, ToolContext& context) {
  // Both are views into args, which outlives this call, and the read below uses them again.
  // Trimming comes before the check so that a name made of blanks is refused like an empty one.
  const std::string_view workspace = text::trim(args.to_workspace), project = text::trim(args.to_project);
  if (workspace.empty() || project.empty())
    throw Error(Error::invalid_params, "to_workspace and to_project are required: name the recipient project");
  // Blank evidence counts as none. The other natures pass without it.
  if (args.nature == messages::Nature::measured && text::is_blank(args.evidence.value_or("")))
    throw Error(Error::invalid_params, "evidence_required: measured messages require non-empty evidence");
  // The sender must be known before the read below, where calling_agent needs its ids.
  const ResolvedScope from = project_to_read({args.from_workspace, args.from_project}, context,
                                             Certainty{"send as", "Pass from_workspace and from_project to name the sending project."})
                                 .scope;
  const auto said = agent_named(args.from_agent, "unknown from_agent");
  messages::Draft draft{.to_agent = recipient(args),
                        .subject = args.subject,
                        .body = args.body,
                        .nature = args.nature,
                        .evidence = args.evidence};
  // The read fills in the draft by reference and returns the recipient's scope. Sender and
  // recipient are looked up over the same connection, and an error thrown in here ends the call
  // before anything is sent.
  const ResolvedScope to = context.store.read([&](db::Connection& db) {
    const CallingAgent sender = calling_agent(db, from.ids, context);
    // The condition groups as (session or nothing said). A caller with a session is taken for what
    // that session records, whatever from_agent says; a caller without one who names grok is sent
    // as grok; with neither, the kind that calling_agent found stays.
    draft.from_agent = sender.session || !said ? sender.kind : *said;
    draft.from_session = sender.session;
    // Write access is asked for, since delivering changes the recipient's side and not the
    // sender's.
    ResolvedScope found = scope::by_names(db, workspace, project, context.viewer, Access::write);
    // Checked against the recipient's project, not the sender's: a message that only one harness
    // may claim would lie there unread if that harness never had a session in it.
    if (draft.to_agent && !messages::has_worked(db, found.ids, *draft.to_agent))
      throw Error(Error::invalid_params,
                  fmt::format("no {} session has ever worked in {}: it would never be read; omit to_agent to address "
                              "whoever works there",
                              record::name(*draft.to_agent), found.label()));
    return found;
  });
  // Without distinct operators the draft keeps its default owner.
  if (context.auth.distinguishes_operators()) draft.owner = context.caller.actor.identity_key();
  // The draft is moved away here, so agent, session and owner have to be set before this point.
  const Mailbox::Sent sent =
      Mailbox(context.store, context.admission, context.sanitizer).send(std::move(draft), from, to, context.caller);
  json::Object answer = {{"message_id", sent.id.text()}};
  // Both keys are absent when nothing was cut, so callers have to take a missing truncated as
  // false.
  if (!sent.cut.empty()) {
    answer["truncated"] = true;
    answer["truncated_fields"] = sent.cut;
  }
  return answer;
}

}  // namespace

Tool memory_message_send() {
  return Tool::of<MessageSendArgs>("memory_message_send", "Send project message", {.reaches_out = true}, send);
}

}  // namespace orvane::mcp
