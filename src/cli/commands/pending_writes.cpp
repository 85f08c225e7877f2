/*
 * Lists proposed page changes, shows one with its reasons or its diff, and approves or rejects it.
 * A subcommand builds a Place, which connects to the server and resolves the project, and then
 * makes a request under /admin/pending-writes with that project in the query. Approving and
 * rejecting share one path and differ in route, body and closing message. A JSON "not found" on a
 * single proposal is explained as an id that may belong to another project.
 */
#include "cli/commands/pending_writes.h"

#include <algorithm>
#include <fmt/format.h>

#include "admin/pending_writes.h"
#include "cli/server/client.h"
#include "cli/server/command_scope.h"

namespace orvane::cli {
namespace {

// Base of the argument structs here, so that Place and the shared options work with any of them.
struct ScopeArgs {
  std::optional<std::string> workspace;
  std::optional<std::string> project;
  bool json = false;
};
struct ListArgs : ScopeArgs {
  // When absent, no status is sent and the server's own default decides what is listed.
  std::optional<ProposalStatus> status;
  std::uint64_t limit = 50;
};
struct OneArgs : ScopeArgs {
  Uuid id;
};
struct RejectArgs : OneArgs {
  // Sent when the option is not given, so a rejection carries a reason either way, unless somebody
  // passes an empty one.
  std::string reason = "rejected by reviewer";
};

// What of a proposal people need to decide.
struct PendingWrite {
  std::string id;
  std::string status;
  std::string operation;
  std::string target_path;
  std::string kind;
  std::string title;
  double confidence = 0;

  // Maps the members to JSON names for reading the server's answer and for writing the JSON
  // output. The table is built on the first call and reused. The members are marked required here,
  // and the name given to the record is the server's term, not that of this struct.
  static const record::Table& table() {
    using record::required;
    using P = PendingWrite;
    static const auto table =
        record::Table::of<P>("ProposalSummary", {
                                                    required<&P::id>("id"),
                                                    required<&P::status>("status"),
                                                    required<&P::operation>("operation"),
                                                    required<&P::target_path>("target_path"),
                                                    required<&P::kind>("kind"),
                                                    required<&P::title>("title"),
                                                    required<&P::confidence>("confidence"),
                                                });
    return table;
  }
};
struct PendingWriteDetail {
  PendingWrite summary;
  std::string rationale;
  std::string body_markdown;
  // Kept as raw JSON, because reason_to_wait() is the one place here that looks inside, and it
  // picks out a few members by name.
  json::Value events;

  // Why policy has left it to a person, where that is not what the operator wants of all.
  std::string reason_to_wait() const {
    // Once a proposal is decided, the reason it once waited is no longer of use, so any other
    // status gives an empty string. So do events that are not an array.
    if (!events.is_array() || summary.status != record::name(ProposalStatus::pending)) return "";
    // The first "staged" event that has a detail decides, even if a later one says more. Events
    // [{"event":"staged","detail_json":{"reason":"x"}}] give "x"; a staged event without a detail
    // is passed over.
    for (const json::Value& event : events.get_array())
      if (json::text_of(event, "event") == "staged")
        if (const json::Value* detail = json::find(event, "detail_json"))
          return std::string(json::text_of(*detail, "reason"));
    return "";
  }

  static const record::Table& table() {
    using record::required;
    using D = PendingWriteDetail;
    static const auto table =
        record::Table::of<D>("ProposalDetail", {
                                                   required<&D::summary>("summary"),
                                                   required<&D::rationale>("rationale"),
                                                   required<&D::body_markdown>("body_markdown"),
                                                   required<&D::events>("events"),
                                               });
    return table;
  }
};
struct Diff {
  std::string diff;

  static const record::Table& table() {
    static const auto table =
        record::Table::of<Diff>("DiffResponse", {record::required<&Diff::diff>("diff")});
    return table;
  }
};

// What a subcommand needs to talk about a project. The order of the members matters: they are
// initialized as declared, and resolving the scope already uses the server client.
struct Place {
  ServerClient server;
  CommandScope scope;

  Place(const ScopeArgs& args, const Invocation& invocation)
      : server(client_for_checkout(invocation)),
        scope(command_scope(invocation, server, args.workspace, args.project)) {}
  // Requests carry the key of the project, whereas messages to people use scope.project. The two
  // can differ, so don't swap them.
  QueryPairs query() const { return {{"workspace", scope.workspace}, {"project", scope.key}}; }
};

// The action brings its own slash: "/diff" gives /admin/pending-writes/<id>/diff, and an empty
// action the proposal itself. The id is a parsed Uuid written out again, so no free text gets into
// the path.
std::string route_of(const OneArgs& args, std::string_view action = "") {
  return fmt::format("/admin/pending-writes/{}{}", args.id.text(), action);
}

// An id says nothing of its project: people copy it in another directory.
template <class Request>
auto about_proposal(const Place& place, const Invocation& invocation, const Request& request) {
  // Only a "not found" in JSON form gets the hint, with the original error nested beneath it.
  // Other failures are rethrown as they are, since the hint would mislead there.
  try {
    return request();
  } catch (const std::exception& error) {
    if (!is_json_not_found(error)) throw;
    std::throw_with_nested(Context(invocation.localizer.text(
        "cli-pending-writes-elsewhere",
        {{"workspace", place.scope.workspace}, {"project", place.scope.project}})));
  }
}

// Prints one line per proposal, and a note when the list may have been cut off.
int list(const ListArgs& args, Invocation& invocation) {
  Place place(args, invocation);
  // A copy of the scope's query, extended with the filters. The limit is sent as the user typed it
  // and is not bounded here.
  QueryPairs query = place.query();
  query.emplace_back("limit", fmt::to_string(args.limit));
  if (args.status) query.emplace_back("status", record::name(*args.status));
  const auto found = about_project(place.scope, invocation, [&] {
    return place.server.get_json<std::vector<PendingWrite>>("/admin/pending-writes", query);
  });
  if (args.json) {
    invocation.print_json(record::to_json(found));
    return 0;
  }
  if (found.empty())
    invocation.say("cli-pending-writes-no-pending-writes",
                   {{"value0", place.scope.workspace}, {"value1", place.scope.project}});
  std::string lines;
  // The filter runs over the finished line, and the line break is added after it, so a path from
  // the server cannot split an entry in two.
  for (const PendingWrite& write : found)
    lines += terminal_safe_line(fmt::format("{}  {}  {}  {}", write.id, write.status,
                                            write.operation, write.target_path)) +
             "\n";
  write_stdout(lines);
  constexpr std::uint64_t most = 200;  // that a server lists
  // A full list is taken as a sign that there may be more. A limit of 500 is clamped to 200, so
  // 200 results bring the note; a limit of 0 counts as 1, so an empty list never does. Exactly as
  // many proposals as asked for bring the note as well.
  if (found.size() >= std::clamp<std::uint64_t>(args.limit, 1, most))
    invocation.note("cli-pending-writes-more", {{"count", fmt::to_string(found.size())}});
  return 0;
}

int show(const OneArgs& args, Invocation& invocation) {
  Place place(args, invocation);
  const auto found = about_proposal(place, invocation, [&] {
    return place.server.get_json<PendingWriteDetail>(route_of(args), place.query());
  });
  if (args.json) {
    invocation.print_json(record::to_json(found));
    return 0;
  }
  const PendingWrite& write = found.summary;
  // Empty unless the proposal is still pending and a reason was recorded; the line about waiting
  // is then left out altogether.
  const std::string why = found.reason_to_wait();
  // Title, path and reason are held to one line each, while rationale and body keep the multi-line
  // filter. Both are filtered before they are put into the translated text.
  write_stdout(fmt::format(
      "{}\n{}{}\n",
      terminal_safe_line(fmt::format("{} [{}] {}", write.target_path, write.status, write.title)),
      why.empty() ? ""
                  : terminal_safe_line(
                        invocation.localizer.text("cli-pending-writes-waits", {{"why", why}})) +
                        "\n",
      invocation.localizer.text("cli-pending-writes-body",
                                {{"value0", terminal_safe_text(found.rationale)},
                                 {"value1", terminal_safe_text(found.body_markdown)}})));
  return 0;
}

// Serves the `diff` subcommand. The server computes the diff; here it is only filtered for the
// terminal or wrapped in JSON.
int compare(const OneArgs& args, Invocation& invocation) {
  Place place(args, invocation);
  const auto found = about_proposal(place, invocation, [&] {
    return place.server.get_json<Diff>(route_of(args, "/diff"), place.query());
  });
  if (args.json)
    invocation.print_json(record::to_json(found));
  else
    write_stdout(terminal_safe_text(found.diff));
  return 0;
}

// Common path of approve and reject. The scope travels in the query and the decision in the route
// and body. For JSON the server's answer is parsed and printed as it came, without a record type,
// so new members show up without a change here.
int decide(const OneArgs& args, std::string_view action, const json::Value& body,
           std::string_view done, const Invocation& invocation) {
  Place place(args, invocation);
  const auto answer = about_proposal(place, invocation, [&] {
    return place.server.request("POST", route_of(args, action), place.query(), body);
  });
  if (args.json)
    invocation.print_json(json::parse(answer.body));
  else
    invocation.say(done, {{"value0", args.id.text()}});
  return 0;
}

// Approval has nothing to add, so it sends an empty JSON object as its body.
int approve(const OneArgs& args, Invocation& invocation) {
  return decide(args, "/approve", json::Object(), "cli-pending-writes-approved", invocation);
}

// RejectArgs derives from OneArgs, so decide() can take it directly; the reason goes along
// separately in the body.
int reject(const RejectArgs& args, Invocation& invocation) {
  return decide(args, "/reject", {{"reason", args.reason}}, "cli-pending-writes-rejected",
                invocation);
}

// Each of the commands takes these, with its own among them.
std::vector<Argument> arguments(std::vector<Argument> first, std::vector<Argument> own = {}) {
  // The order is the caller's leading arguments, the scope, the command's own options and last
  // `json`. For reject this gives id, workspace, project, reason, json.
  first.push_back(option<&ScopeArgs::workspace>("workspace"));
  first.push_back(option<&ScopeArgs::project>("project"));
  first.insert(first.end(), own.begin(), own.end());
  first.push_back(flag<&ScopeArgs::json>("json"));
  return first;
}

}  // namespace

Command pending_writes_command() {
  // Shared by the four subcommands that act on one proposal. It is required, so OneArgs::id holds
  // a parsed id by the time they run.
  const std::vector<Argument> id = {positional<&OneArgs::id>("id").required()};
  return Command::group(
      "pending-writes",
      {
          Command::of<ListArgs>("list", list,
                                arguments({}, {option<&ListArgs::status>("status"),
                                               option<&ListArgs::limit>("limit")})),
          Command::of<OneArgs>("show", show, arguments(id)),
          Command::of<OneArgs>("diff", compare, arguments(id)),
          Command::of<OneArgs>("approve", approve, arguments(id)),
          Command::of<RejectArgs>("reject", reject,
                                  arguments(id, {option<&RejectArgs::reason>("reason")})),
      });
}

}  // namespace orvane::cli
