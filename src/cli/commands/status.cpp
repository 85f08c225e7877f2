/*
 * Asks the configured server for its status and shows it with the facts found locally and the
 * findings of a diagnosis, as text or as one JSON object. The local facts are gathered before the
 * request, so the spool can be shown when the request fails. In that case the notes printed are
 * about what is here, and the command ends with an exception instead of a return. A server that
 * cannot be reached is told apart from one that answers with an error, as the texts and the final
 * exception differ.
 */
#include "cli/commands/status.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <exception>
#include <fmt/format.h>

#include "base/byte_size.h"
#include "base/error.h"
#include "base/http.h"
#include "cli/agents/own_command.h"
#include "cli/doctor/diagnosis.h"
#include "cli/doctor/servers.h"
#include "cli/doctor/status_report.h"

namespace orvane::cli {
namespace {

// A server that takes longer is of no use to agents either.
constexpr std::chrono::seconds patience{5};

struct StatusArgs {
  bool json = false;
};

// Lowest weight value first. The sort is stable, so findings of equal weight stay in the order in
// which they were found.
std::vector<Finding> by_weight(Findings findings) {
  std::ranges::stable_sort(findings.all, {}, &Finding::weight);
  return std::move(findings.all);
}

// --- The server answers --------------------------------------------------------------------------

void print_report(const admin::StatusAnswer& report, const LocalFacts& facts,
                  const std::vector<Finding>& findings, const Invocation& invocation) {
  TerminalWriter writer(terminal_width(),
                        use_colour(is_terminal(stdout), invocation.env));
  render_status_text(writer, invocation.localizer, report, facts);
  write_stdout(writer.report());
  for (const Finding& finding : findings) finding.print();
  // A finding of lesser weight does not hold back the closing line, with `codex-trust` as the one
  // exception by name.
  const bool is_well = std::ranges::none_of(findings, [](const Finding& finding) {
    // Codex is connected then, and yet nothing of it arrives.
    return finding.weight == Finding::Weight::problem || finding.name == "codex-trust";
  });
  if (is_well) invocation.say("cli-status-works");
}

// --- It does not ---------------------------------------------------------------------------------

void print_spool(const SpoolSummary& spool, bool as_json, bool is_unreachable,
                 const Invocation& invocation) {
  // A server that answers with 401 has failed the request and is reachable all the same, so each
  // text exists in two wordings.
  const auto choose = [&](std::string_view unreachable, std::string_view reachable) {
    return is_unreachable ? unreachable : reachable;
  };
  // As JSON the whole spool goes into a single note, and none of the lines below are printed.
  if (as_json)
    return invocation.note(choose("cli-status-local-spool-server-unreachable-rendered",
                                  "cli-status-local-spool-rendered"),
                           {{"value0", json::write(record::to_json(spool))}});
  invocation.note(choose("cli-status-local-spool-server-unreachable", "cli-status-local-spool"));
  invocation.note("cli-status-pending", {{"value0", spool.pending}});
  invocation.note("cli-status-oldest", {{"value0", format_age_ms(spool.oldest_age_ms)}});
  invocation.note("cli-status-retries", {{"value0", spool.retries_total}});
  // Fullness goes before the queue: a full spool with events waiting gets this note alone, with
  // the capacity as its number and not the count of pending events.
  if (spool.is_full)
    invocation.note(
        choose("cli-status-the-spool-is-full-events-newly-captured-events-are-dropped-until-space-is-av",
               "cli-status-the-spool-is-full-events-newly-captured-events-are-dropped-until-space-is-av"
               "-reachable"),
        {{"value0", spool.capacity}});
  else if (spool.pending > 0)
    invocation.note(
        choose("cli-status-event-s-are-queued-locally-and-will-be-delivered-once-the-server-is-reachabl",
               "cli-status-event-s-are-queued-locally"),
        {{"value0", spool.pending}});
}

void print_files(const Invocation& invocation) {
  const std::filesystem::path& data_dir = invocation.config.data_dir;
  std::error_code missing;
  // With an error code `file_size` does not throw. On failure its result is a huge number, so
  // `missing` has to be looked at before `bytes` is used. Any failure counts as no files, not just
  // an absent database.
  const auto bytes = std::filesystem::file_size(data_dir / "db" / "memory.sqlite", missing);
  const fluent::Argument path("path", display_path(data_dir));
  if (missing) return invocation.note("cli-status-no-files", {path});
  invocation.note("cli-status-files", {path, {"size", short_byte_size_text(bytes)}});
}

// For a server that was reached and yet gave no usable status. Without a `ServerResponseError` in
// the chain, the failure came from something other than an error status. 401 and 403 have their
// own texts, and a 500 is shown with its status text. It has to be called inside a `catch` block:
// `throw_with_nested` attaches the exception being handled as the cause, and elsewhere there would
// be none.
[[noreturn]] void refuse(const ServerClient& server, const std::exception& error,
                         const Localizer& localizer) {
  const fluent::Argument url("url", display_server_url(server.target()));
  const auto* const answer = find_in_chain<ServerResponseError>(error);
  std::string text;
  if (!answer)
    text = localizer.text("cli-status-server-reachable-unprocessed", {url});
  else if (answer->status == 401)
    text = localizer.text("cli-status-server-reachable-unauthenticated", {url});
  else if (answer->status == 403)
    text = localizer.text("cli-status-server-reachable-forbidden", {url});
  else
    text = localizer.text("cli-status-server-reachable-error",
                          {url, {"status", http::status_text(answer->status)}});
  std::throw_with_nested(std::runtime_error(text));
}

// -------------------------------------------------------------------------------------------------

int run_status(const StatusArgs& args, Invocation& invocation) {
  const std::filesystem::path& data_dir = invocation.config.data_dir;
  ServerClient server(configured_server(invocation, patience), invocation.localizer, patience);
  const LocalFacts facts{.spool = summarize_hook_spool(data_dir),
                         .capture_mode = stored_capture_mode(data_dir),
                         .server_url = display_server_url(server.target()),
                         .has_token = bool(server.target().credential)};
  admin::StatusAnswer report;
  try {
    report = server.get_json<admin::StatusAnswer>("/admin/status");
  } catch (const std::exception& error) {
    // Decided once, for the wording of the spool notes and for the way this block is left.
    const bool is_unreachable = server_unreachable(error);
    print_spool(facts.spool, args.json, is_unreachable, invocation);
    // With `json` the spool note is all that is printed before the exception. Otherwise the server
    // alone is checked, not everything that `diagnose` covers, and the check gets its own five
    // seconds, counted from here and not from the start of the command.
    if (!args.json) {
      print_files(invocation);
      Findings findings(invocation.localizer, own_command(invocation.globals, invocation.env));
      Diagnosis diagnosis;
      Servers servers(invocation.localizer, std::chrono::steady_clock::now() + patience);
      check_server(servers, diagnosis, findings, invocation);
      for (const Finding& finding : by_weight(std::move(findings))) finding.print(stderr);
    }
    // The plain `throw` passes on the original exception with its type. `refuse` does not return
    // either, so below this block `report` is always filled.
    if (is_unreachable) throw;
    refuse(server, error, invocation.localizer);
  }

  std::vector<Finding> sorted = diagnose(invocation).findings;
  // Its user may well have left that agent out, and the report tells of the token.
  std::erase_if(sorted, [](const Finding& finding) {
    return finding.name == "not-connected" || finding.name == "no-token";
  });
  // Both forms get the list after the removal above, so text and JSON name the same findings.
  if (args.json) {
    json::Object all = build_status_json(report, facts);
    all["findings"] = to_json(sorted);
    invocation.print_json(std::move(all));
  } else {
    print_report(report, facts, sorted, invocation);
  }
  return 0;
}

}  // namespace

Command status_command() {
  return Command::of<StatusArgs>("status", run_status, {flag<&StatusArgs::json>("json")});
}

}  // namespace orvane::cli
