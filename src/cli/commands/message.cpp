/*
 * Lets a project send messages to another, list its boxes, take a message out and cancel what it
 * has sent. A subcommand first checks its arguments, then makes a client for the checkout and
 * resolves the workspace and project with it, and then makes its one message request within a
 * translated error context. The answer is printed as JSON or as localized text. Text that came
 * from other projects goes through the terminal filters before it is written straight to standard
 * output.
 */
#include "cli/commands/message.h"

#include "base/error.h"
#include "base/text.h"
#include "base/time.h"
#include "cli/commands/console.h"
#include "cli/server/client.h"
#include "cli/server/command_scope.h"
#include "core/untrusted_history.h"
#include "hooks/mailbox_routes.h"

namespace orvane::cli {
namespace {

// The server says it only to those who may read the project.
std::string named(const std::string& project, const Invocation& invocation) {
  return project.empty() ? invocation.localizer.text("cli-message-unreadable-project") : project;
}

using messages::Message;

// The sender is optional because command_scope can work it out from the checkout. The receiver has
// no such fallback, so message_command marks both of its options as required and they are plain
// strings here.
struct SendArgs {
  std::optional<std::string> from_workspace;
  std::optional<std::string> from_project;
  std::string to_workspace;
  std::string to_project;
  std::optional<std::string> subject;
  messages::Nature nature = messages::Nature::unknown;
  std::optional<std::string> evidence;
  // Left empty when no positional argument is given; send() then takes the body from standard
  // input.
  std::optional<std::string> body;
  bool json = false;
};
struct ListArgs {
  std::optional<std::string> workspace;
  std::optional<std::string> project;
  bool outbox = false;
  // Used when the option is not given. message_command accepts values from 1 to 200.
  std::uint64_t limit = 50;
  bool json = false;
};
struct PopArgs {
  std::optional<std::string> workspace;
  std::optional<std::string> project;
  std::optional<std::string> id;
  std::optional<std::string> agent;
  bool json = false;
};
struct CancelArgs {
  std::optional<std::string> workspace;
  std::optional<std::string> project;
  std::optional<std::string> id;
  bool all = false;
  bool json = false;
};

// The two arguments that the scope messages have in common. Callers that need more, such as a
// count or an id, append to the returned list.
fluent::Arguments where(const CommandScope& scope) {
  return {{"workspace", scope.workspace}, {"project", scope.project}};
}

// Resolves the sender first and reads the body afterwards, so a scope that cannot be resolved ends
// the command before standard input is consumed.
int send(const SendArgs& args, Invocation& invocation) {
  refuse_blank(args.from_workspace, "--from-workspace");
  refuse_blank(args.from_project, "--from-project");
  refuse_blank(args.to_workspace, "--to-workspace");
  refuse_blank(args.to_project, "--to-project");
  ServerClient server = client_for_checkout(invocation);
  const CommandScope scope = command_scope(invocation, server, args.from_workspace, args.from_project);
  const auto sent = in_message(invocation, "cli-message-context", [&] {
    // The sender fields come from the resolved scope and not from the raw options, which may be
    // absent. The receiver is passed on as typed, and it is the server that finds out whether it
    // exists.
    const hooks::SendMessageRequest request{.from_workspace = scope.workspace,
                                            .from_project = scope.project,
                                            .to_workspace = args.to_workspace,
                                            .to_project = args.to_project,
                                            .body = args.body ? *args.body : read_stdin(),
                                            .nature = args.nature,
                                            .subject = args.subject,
                                            .evidence = args.evidence};
    // An unknown project gets an explanation of its own, with the server's error nested beneath
    // it. Other errors pass through unchanged, and the surrounding in_message sees both kinds.
    try {
      return server.post_json<hooks::SentMessage>("/messages/send", request);
    } catch (const std::exception& error) {
      if (!is_unknown_project(error)) throw;
      std::throw_with_nested(Context(invocation.localizer.text("cli-message-unknown-project")));
    }
  });
  if (args.json) {
    invocation.print_json(record::to_json(sent));
    return 0;
  }
  invocation.say("cli-message-sent", {{"id", sent.message_id},
                                      {"from", scope.workspace + "/" + scope.project},
                                      {"to", args.to_workspace + "/" + args.to_project}});
  return 0;
}

// Shows one box of the project without changing it: the inbox by default, the outbox with the
// flag. An empty box is a normal result with exit status 0.
int list(const ListArgs& args, Invocation& invocation) {
  ServerClient server = client_for_checkout(invocation);
  const CommandScope scope = command_scope(invocation, server, args.workspace, args.project);
  const std::string box = args.outbox ? "outbox" : "inbox";
  // The member access at the end keeps just the messages, so the JSON output is the bare list and
  // not the server's enclosing answer.
  const auto found = in_message(invocation, "cli-message-context", [&] {
    return about_project(scope, invocation, [&] {
      return server.get_json<hooks::MessageList>("/messages", {{"workspace", scope.workspace},
                                                               {"project", scope.project},
                                                               {"box", box},
                                                               {"limit", fmt::to_string(args.limit)}});
    });
  }).messages;
  if (args.json) {
    invocation.print_json(record::to_json(found));
    return 0;
  }
  fluent::Arguments arguments = where(scope);
  arguments.emplace_back("box", box);
  invocation.say(found.empty() ? "cli-message-none" : "cli-message-pending", arguments);
  // Read once before the loop, so that the ages of the listed messages are measured from the same
  // moment.
  const Micros now = now_micros();
  for (const Message& message : found) {
    // A creation time that cannot be parsed counts as now and shows an age of zero instead of
    // failing the whole list. A message made 90,000,000 microseconds ago is passed to elapsed() as
    // 90 seconds.
    const Micros since = parse_rfc3339(message.created_at).value_or(now);
    const std::string subject = message.subject.value_or(invocation.localizer.text("cli-message-no-subject"));
    // The other side is the receiver in the outbox and the sender in the inbox; the arrow printed
    // below follows the same choice. An empty name becomes the text for an unreadable project.
    const std::string other = named(args.outbox ? message.to : message.from, invocation);
    // Subject, id and project name are each reduced to a single line, because a line break in one
    // of them could look like another entry of the list.
    write_stdout(fmt::format("  {}  [{}] {}\n    id: {}\n    {} {}\n",
                             invocation.localizer.elapsed((now - since) / micros_per_second),
                             record::name(message.nature), terminal_safe_line(subject), terminal_safe_line(message.id),
                             args.outbox ? "->" : "<-", terminal_safe_line(other)));
  }
  return 0;
}

// What another project's agent wrote must not pass for a part of the frame, nor for words of whoever reads it.
void show(const hooks::PoppedMessage& popped, const CommandScope& scope, const Invocation& invocation) {
  // The caller must have checked that a message is there: pop() comes here only when the optional
  // is set.
  const Message& message = *popped.message;
  fluent::Arguments arguments = where(scope);
  arguments.emplace_back("id", message.id);
  invocation.say("cli-message-popped", arguments);
  invocation.say("cli-message-from", {{"project", named(message.from, invocation)}, {"agent", message.from_agent}});
  if (message.from_owner_user) invocation.say("cli-message-sent-by", {{"user", *message.from_owner_user}});
  if (message.edited_by) invocation.say("cli-message-edited-by", {{"user", *message.edited_by}});
  if (message.subject) invocation.say("cli-message-subject", {{"subject", *message.subject}});
  invocation.say("cli-message-nature", {{"nature", record::name(message.nature)}});
  invocation.say("cli-message-created", {{"time", message.created_at}});
  // Evidence is put in front of the body, so both end up inside the same fence. With the evidence
  // text "E" and the body "B" the fenced text is "E", an empty line, then "B".
  std::string text = message.body;
  if (message.evidence)
    text = invocation.localizer.text("cli-message-evidence", {{"evidence", *message.evidence}}) + "\n\n" + text;
  // The server's notice wins; the constant built into the program stands in when the answer has
  // none, so the message is not shown without a notice.
  const std::string notice = popped.security_notice.value_or(std::string(messages::security_notice));
  // The text is filtered before it is fenced, so the fence goes around exactly what is printed.
  // The notice stays outside the fence, as it is not part of the message.
  write_stdout(fmt::format("\n{}\n{}", terminal_safe_text(notice), fence_message(terminal_safe_text(text))));
}

// Asks the server for one message. Without an id the choice is left to the server, and an empty
// inbox is reported as a normal result with exit status 0.
int pop(const PopArgs& args, Invocation& invocation) {
  refuse_blank(args.id, "--id");
  ServerClient server = client_for_checkout(invocation);
  const CommandScope scope = command_scope(invocation, server, args.workspace, args.project);
  const auto popped = in_message(invocation, "cli-message-context", [&] {
    const hooks::PopMessageRequest request{scope.workspace, scope.project, args.agent, args.id};
    return about_project(scope, invocation,
                         [&] { return server.post_json<hooks::PoppedMessage>("/messages/pop", request); });
  });
  // JSON is tried first, so a script gets a JSON answer for an empty inbox too, and not the
  // localized sentence.
  if (args.json)
    invocation.print_json(with_all_members(popped));
  else if (popped.message)
    show(popped, scope, invocation);
  else
    invocation.say("cli-message-inbox-empty", where(scope));
  return 0;
}

// Withdraws one message by its id, or every one the server counts as cancellable for this project
// with the `all` flag.
int cancel(const CancelArgs& args, Invocation& invocation) {
  refuse_blank(args.id, "--id");
  // The request below has no field for `all`: a missing id is what stands for it. This check is
  // therefore what keeps a bare `cancel` from being sent as a request to cancel everything, and it
  // runs before the server is contacted.
  if (!args.id && !args.all) throw std::runtime_error(invocation.localizer.text("cli-message-cancel-what"));
  ServerClient server = client_for_checkout(invocation);
  const CommandScope scope = command_scope(invocation, server, args.workspace, args.project);
  const auto answer = in_message(invocation, "cli-message-context", [&] {
    const hooks::CancelMessagesRequest request{scope.workspace, scope.project, args.id};
    return about_project(scope, invocation,
                         [&] { return server.post_json<hooks::CancelledMessages>("/messages/cancel", request); });
  });
  if (args.json) {
    invocation.print_json(record::to_json(answer));
    return 0;
  }
  // The count is the server's. Zero is printed like any other number and is not treated as an
  // error.
  fluent::Arguments arguments = where(scope);
  arguments.emplace_back("count", answer.cancelled);
  invocation.say("cli-message-cancelled", arguments);
  return 0;
}

}  // namespace

// Ties the command line to the argument structs and functions above. The `id` option of cancel
// excludes `all`, which cancel() relies on: given both, it would send the id and ignore the flag.
Command message_command() {
  return Command::group(
      "message",
      {
          Command::of<SendArgs>("send", send,
                                {
                                    option<&SendArgs::from_workspace>("from_workspace"),
                                    option<&SendArgs::from_project>("from_project"),
                                    option<&SendArgs::to_workspace>("to_workspace").required(),
                                    option<&SendArgs::to_project>("to_project").required(),
                                    option<&SendArgs::subject>("subject"),
                                    option<&SendArgs::nature>("nature"),
                                    option<&SendArgs::evidence>("evidence"),
                                    positional<&SendArgs::body>("body"),
                                    flag<&SendArgs::json>("json"),
                                }),
          Command::of<ListArgs>("list", list,
                                {
                                    option<&ListArgs::workspace>("workspace"),
                                    option<&ListArgs::project>("project"),
                                    flag<&ListArgs::outbox>("outbox"),
                                    option<&ListArgs::limit>("limit").between(1, 200),
                                    flag<&ListArgs::json>("json"),
                                }),
          Command::of<PopArgs>("pop", pop,
                               {
                                   option<&PopArgs::workspace>("workspace"),
                                   option<&PopArgs::project>("project"),
                                   option<&PopArgs::id>("id"),
                                   option<&PopArgs::agent>("agent"),
                                   flag<&PopArgs::json>("json"),
                               }),
          Command::of<CancelArgs>("cancel", cancel,
                                  {
                                      option<&CancelArgs::workspace>("workspace"),
                                      option<&CancelArgs::project>("project"),
                                      option<&CancelArgs::id>("id").excludes({"all"}),
                                      flag<&CancelArgs::all>("all"),
                                      flag<&CancelArgs::json>("json"),
                                  }),
      });
}

}  // namespace orvane::cli
