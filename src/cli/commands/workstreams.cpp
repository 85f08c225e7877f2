#include "cli/commands/workstreams.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/terminal.h"
#include "base/text.h"
#include "cli/checkout/checkout.h"
#include "cli/server/command_scope.h"
#include "cli/workstreams/earlier_work.h"
#include "cli/workstreams/project_choice.h"
#include "cli/workstreams/questions.h"
#include "cli/workstreams/workstream.h"
#include "core/untrusted_history.h"

namespace orvane::cli {
namespace {

using workstreams::Event;
using workstreams::Summary;

// `request` is about the checkout around us.
template <class Answer, class Request>
Answer ask_here(std::string_view route, Request request, const TypedProject& named, bool may_choose,
                const Invocation& invocation) {
  refuse_blank(named.workspace, "--workspace");
  refuse_blank(named.project, "--project");
  const auto directory = working_directory(invocation.env);
  if (!directory) throw std::runtime_error(invocation.localizer.text("cli-run-no-directory"));
  const ServerTarget server = agents_server(invocation);
  ProjectChoice project(checkout_request(*directory, invocation.env, named.workspace, named.project), named, server, invocation);
  return project.resolve(may_choose && can_ask(), [&](const hooks::CheckoutRequest& checkout) {
    static_cast<hooks::CheckoutRequest&>(request) = checkout;
    return ServerClient(server, invocation.localizer).post_json<Answer>(route, request);
  });
}

// --- workstreams ---------------------------------------------------------------------------------

struct WorkstreamsArgs {
  std::optional<std::string> workspace;
  std::optional<std::string> project;
  std::optional<Uuid> project_id;
  std::uint8_t limit = 20;
  bool json = false;
};

std::string id_line(const Uuid& workstream) { return fmt::format("    id: {}\n", workstream.text()); }

std::string line_of(const Summary& workstream, const Localizer& localizer) {
  return fmt::format("{} {}  {}  [{}]\n", workstream.current ? "*" : " ", terminal_safe_line(workstream.name),
                     localizer.relative_time(workstream.last_active_at), agents_of(workstream, localizer)) +
         id_line(workstream.workstream_id);
}

// With the project that all of them belong to: its names, however it was chosen.
std::string heading_of(const Summary& workstream, const Invocation& invocation) {
  ServerClient server(agents_server(invocation), invocation.localizer);
  const EarlierWork earlier(server, invocation);
  const auto placed = std::ranges::find(earlier.workstreams(), workstream.workstream_id, &Summary::workstream_id);
  const std::string project = placed != earlier.workstreams().end() ? label_of(*placed) : "";
  return terminal_safe_line(invocation.localizer.text("cli-workstreams-heading", {{"project", project}}));
}

int list(const WorkstreamsArgs& args, Invocation& invocation) {
  const auto found = ask_here<std::vector<Summary>>("/workstream/recent", hooks::ListWorkstreams{.limit = args.limit},
                                                    {args.workspace, args.project, args.project_id}, !args.json, invocation);
  if (args.json) {
    invocation.print_json(record::to_json(found));
    return 0;
  }
  if (found.empty()) {
    invocation.say("cli-workstreams-none");
    return 0;
  }
  std::string report = heading_of(found.front(), invocation) + "\n";
  for (const Summary& workstream : found) report += line_of(workstream, invocation.localizer);
  write_stdout(report);
  return 0;
}

// --- rename-workstream ---------------------------------------------------------------------------

struct RenameWorkstreamArgs {
  std::optional<std::string> workspace;
  std::optional<std::string> project;
  std::optional<std::string> from;
  std::optional<Uuid> workstream_id;
  std::string to;
  bool json = false;
};

int rename(const RenameWorkstreamArgs& args, Invocation& invocation) {
  refuse_blank(args.from, "--from");
  if (text::is_blank(args.to)) throw std::runtime_error(invocation.localizer.text("cli-rename-workstream-no-name"));
  if (!args.from && !args.workstream_id)
    throw std::runtime_error(invocation.localizer.text("cli-rename-workstream-no-workstream"));
  check_workstream_name(args.to, invocation.localizer);
  const hooks::RenameWorkstream request{.from = args.from, .workstream_id = args.workstream_id, .to = args.to};
  const auto renamed = [&] {
    try {
      return ask_here<workstreams::Renamed>("/workstream/rename", request, {args.workspace, args.project}, !args.json,
                                            invocation);
    } catch (const ServerResponseError& error) {
      if (error.status != 404) throw;
      std::throw_with_nested(Context(invocation.localizer.text("cli-rename-workstream-unknown")));
    }
  }();
  if (args.json) {
    invocation.print_json(record::to_json(renamed));
  } else if (renamed.from == renamed.to) {
    invocation.say("cli-rename-workstream-same", {{"to", renamed.to}});
  } else {
    invocation.say("cli-rename-workstream-done", {{"from", renamed.from}, {"to", renamed.to}});
    write_stdout(id_line(renamed.workstream_id));
  }
  return 0;
}

// --- workstream-search ---------------------------------------------------------------------------

struct WorkstreamSearchArgs {
  std::string query;
  Uuid workstream_id;
  std::uint8_t limit = 20;
  std::optional<std::int64_t> before_sequence;
  bool json = false;
};

// What stands in a transcript is over: nobody should take it for something to do.
std::string label_of(const Event& event, const Localizer& localizer) {
  using workstreams::EventKind;
  switch (event.kind) {
    case EventKind::tool_call: return localizer.text("cli-workstream-search-tool-call");
    case EventKind::tool_result: return localizer.text("cli-workstream-search-tool-result");
    default: return event.role ? *event.role : localizer.text(fmt::format("cli-workstream-search-{}", record::name(event.kind)));
  }
}

std::string block_of(const Event& event, const Localizer& localizer) {
  std::string block;
  const auto add = [&](std::string_view id, const fluent::Arguments& arguments) {
    block += terminal_safe_line(localizer.text(id, arguments)) + "\n";
  };
  add("cli-workstream-search-event", {{"sequence", event.sequence},
                                      {"agent", std::string(record::name(event.agent))},
                                      {"label", label_of(event, localizer)}});
  if (event.source_record_id) add("cli-workstream-search-source-record", {{"id", *event.source_record_id}});
  if (!event.metadata.is_null()) add("cli-workstream-search-provenance", {{"metadata", json::write(event.metadata)}});
  return block + terminal_safe_text(escape_event_headings(event.content)) + "\n\n";
}

int search(const WorkstreamSearchArgs& args, Invocation& invocation) {
  if (args.before_sequence && !text::is_blank(args.query))
    throw std::runtime_error(invocation.localizer.text("cli-workstream-search-before-with-query"));
  QueryPairs query = {{"q", args.query}, {"limit", fmt::to_string(args.limit)}};
  if (args.before_sequence) query.emplace_back("before_sequence", fmt::to_string(*args.before_sequence));
  const auto events = ServerClient(agents_server(invocation), invocation.localizer)
                          .get_json<std::vector<Event>>("/workstream/" + args.workstream_id.text() + "/events", query);
  if (args.json) {
    invocation.print_json(record::to_json(events));
    return 0;
  }
  if (events.empty()) {
    invocation.say("cli-workstream-search-nothing");
    return 0;
  }
  std::string report;
  for (const Event& event : events) report += block_of(event, invocation.localizer);
  write_stdout(is_terminal(stdout) ? report : fence_history(report));  // agents read it
  return 0;
}

}  // namespace

Command workstreams_command() {
  using A = WorkstreamsArgs;
  return Command::of<A>("workstreams", list,
                        {
                            option<&A::workspace>("workspace"),
                            option<&A::project>("project").excludes({"project_id"}),
                            option<&A::project_id>("project_id"),
                            option<&A::limit>("limit").between(1, 100),
                            flag<&A::json>("json"),
                        });
}

Command rename_workstream_command() {
  using A = RenameWorkstreamArgs;
  return Command::of<A>("rename-workstream", rename,
                        {
                            option<&A::workspace>("workspace"),
                            option<&A::project>("project"),
                            option<&A::from>("from").excludes({"workstream_id"}),
                            option<&A::workstream_id>("workstream_id"),
                            option<&A::to>("to").required(),
                            flag<&A::json>("json"),
                        });
}

Command workstream_search_command() {
  using A = WorkstreamSearchArgs;
  return Command::of<A>("workstream-search", search,
                        {
                            positional<&A::query>("query"),
                            option<&A::workstream_id>("workstream_id").from("ORVANE_WORKSTREAM_ID").required(),
                            option<&A::limit>("limit").between(1, 100),
                            option<&A::before_sequence>("before_sequence").at_least(1),
                            flag<&A::json>("json"),
                        });
}

}  // namespace orvane::cli
