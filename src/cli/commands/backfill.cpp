#include "cli/commands/backfill.h"

#include <algorithm>
#include <chrono>

#include "base/error.h"
#include "base/file_birth.h"
#include "base/text.h"
#include "cli/agents/table.h"
#include "cli/checkout/checkout.h"
#include "cli/checkout/checkout_rules.h"
#include "cli/hook/history_import.h"
#include "cli/hook/session_import.h"
#include "cli/server/command_scope.h"
#include "cli/settings/capture_mode.h"
#include "cli/settings/config.h"
#include "cli/transcripts/reading.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using transcripts::LocalSession;

constexpr std::size_t most_events = 50'000;

struct BackfillArgs {
  std::optional<std::string> workspace;
  std::optional<std::string> project;
  std::optional<std::string> session;
  bool force = false;
  bool dry_run = false;
  std::size_t max_sessions = 25;
  bool json = false;
  bool quiet = false;
  // Of the import that the first session in a checkout starts.
  bool is_automatic = false;
  std::optional<std::string> inflight_claim;
  std::optional<std::string> live_session;
  std::optional<std::string> server_url;
  std::optional<std::string> server_profile;
};

struct BackfillReport {
  std::string workspace;
  std::string project;
  std::uint64_t selected = 0;
  std::uint64_t imported_sessions = 0;
  std::uint64_t imported_events = 0;
  std::uint64_t skipped_for_cap = 0;
  std::uint64_t failed_sessions = 0;
  bool skipped_non_empty = false;
  bool skipped_not_admitted = false;
  bool dry_run = false;
  std::uint64_t known_events = 0;    // of those imported: the server had them
  std::uint64_t refused_events = 0;  // that its rules keep out
  std::uint64_t oversized_records = 0;

  static const record::Table& table() {
    using R = BackfillReport;
    static const auto table = record::Table::of<R>("BackfillReport", {
        record::required<&R::workspace>("workspace"),
        record::required<&R::project>("project"),
        record::required<&R::selected>("selected"),
        record::required<&R::imported_sessions>("imported_sessions"),
        record::required<&R::imported_events>("imported_events"),
        record::required<&R::skipped_for_cap>("skipped_for_cap"),
        record::required<&R::failed_sessions>("failed_sessions"),
        record::required<&R::skipped_non_empty>("skipped_non_empty"),
        record::required<&R::skipped_not_admitted>("skipped_not_admitted"),
        record::required<&R::dry_run>("dry_run"),
        record::required<&R::known_events>("known_events"),
        record::required<&R::refused_events>("refused_events"),
        record::required<&R::oversized_records>("oversized_records"),
    });
    return table;
  }
};

struct Destination {
  ServerTarget target;
  std::string name{};  // by which a checkout has chosen it
};

class Backfill {
 public:
  Backfill(const BackfillArgs& args, const Invocation& invocation, fs::path directory)
      : args_(args), invocation_(invocation), directory_(std::move(directory)),
        state_(invocation.config.data_dir, directory_),
        claim_(args.inflight_claim ? normal_claim_token(*args.inflight_claim) : std::nullopt) {}

  int run();

 private:
  Destination destination() const;
  bool is_admitted() const;
  std::vector<LocalSession> sessions() const;
  void import(std::vector<LocalSession> sessions, ServerClient& server, const std::string& server_name);
  void print() const;
  std::string summary() const;
  void show_life() const {
    if (claim_) state_.show_life(*claim_);
  }

  const BackfillArgs& args_;
  const Invocation& invocation_;
  const fs::path directory_;
  const HistoryImport state_;
  const std::optional<std::string> claim_;
  BackfillReport report_;
  bool is_broken_off_ = false;  // the server is gone: the next session tries again
};

Destination Backfill::destination() const {
  const Config& config = invocation_.config;
  std::optional<ServerChoice> choice;
  if (args_.server_profile)
    choice = named_server(config.data_dir, *args_.server_profile);
  else if (!args_.server_url)
    choice = server_for_directory(config.data_dir, directory_, invocation_.env);
  const auto* chosen = choice ? std::get_if<ChosenServer>(&*choice) : nullptr;
  if (const auto* refused = choice ? std::get_if<RefusedServer>(&*choice) : nullptr; refused && args_.server_profile)
    throw std::runtime_error(invocation_.localizer.text(
        "cli-backfill-server-profile-name-was-refused",
        {{"value0", refused->name}, {"value1", std::string(record::name(refused->reason))}}));
  if (!args_.server_profile && !args_.server_url)
    return {server_for_checkout(invocation_, directory_), chosen ? chosen->name : ""};
  const Outbox outbox(chosen, args_.server_url.value_or(""), {}, config, invocation_.env);
  return {build_server_target(outbox.server(), outbox.token(), true), chosen ? chosen->name : ""};
}

bool Backfill::is_admitted() const {
  const CheckoutRules rules(directory_, invocation_.env);  // as hooks see it
  if (const auto& marker = rules.own_marker()) return marker->text.has_value();
  return stored_capture_mode(invocation_.config.data_dir) != CaptureMode::allowlist;
}

// The latest come last.
std::vector<LocalSession> Backfill::sessions() const {
  auto found = transcripts::find_local_sessions(directory_, std::chrono::steady_clock::time_point::max(),
                                                invocation_.env);
  std::erase_if(found, [&](const LocalSession& session) {
    return !transcripts::is_readable(session) || session.id == args_.live_session ||
           (args_.session && session.id != *args_.session);
  });
  std::ranges::sort(found, [](const LocalSession& a, const LocalSession& b) {
    return std::tie(a.changed, b.id) < std::tie(b.changed, a.id);
  });
  const std::size_t most = std::max<std::size_t>(args_.max_sessions, 1);
  if (found.size() > most) found.erase(found.begin(), found.end() - most);
  return found;
}

void Backfill::import(std::vector<LocalSession> sessions, ServerClient& server, const std::string& server_name) {
  ImportOptions options{.invocation = invocation_, .server = server, .server_name = server_name};
  if (args_.workspace || args_.project) options.project = ProjectNames{report_.workspace, report_.project};
  // Whoever works here next goes on with the last one.
  const std::string latest = sessions.empty() ? "" : sessions.back().id;
  // What two conversations have in common belongs to the one from which it was copied, which may have gone on since.
  std::ranges::stable_sort(sessions, {}, [](const LocalSession& session) { return files::birth(session.file); });
  const bool shows_progress = !args_.quiet && !args_.json && is_terminal(stderr);
  for (std::size_t i = 0; i < sessions.size(); ++i) {
    const LocalSession& session = sessions[i];
    if (report_.imported_events >= most_events) {
      ++report_.skipped_for_cap;
      continue;
    }
    const std::string agent(agents::agent_of(session.agent).name);
    const std::string short_id(text::first_bytes(session.id, 8));
    if (shows_progress)
      invocation_.note("cli-backfill-progress",
                       {{"number", i + 1}, {"all", sessions.size()}, {"agent", agent}, {"session", short_id}});
    options.leaves_handoff = session.id == latest;
    try {
      const ImportedSession imported = import_session(session, options);
      ++report_.imported_sessions;
      report_.imported_events += imported.events;
      report_.known_events += imported.known;
      report_.refused_events += imported.refused;
      report_.oversized_records += imported.skipped;
      show_life();
    } catch (const std::exception& error) {
      ++report_.failed_sessions;
      invocation_.note("cli-backfill-orvane-backfill-of-session-failed-error",
                       {{"value0", agent}, {"value1", short_id}, {"value2", describe(error)}});
      if (!server_unreachable(error)) continue;
      report_.failed_sessions += sessions.size() - i - 1;
      is_broken_off_ = true;
      return;
    }
  }
}

std::string Backfill::summary() const {
  const Localizer& localizer = invocation_.localizer;
  const fluent::Arguments where = {{"value0", report_.workspace}, {"value1", report_.project}};
  if (report_.skipped_not_admitted)
    return localizer.text("cli-backfill-orvane-capture-mode-is-allowlist-and-this-checkout-has-no-orvane-toml", where);
  if (report_.skipped_non_empty)
    return localizer.text("cli-backfill-orvane-already-has-captured-sessions-nothing-to-backfill-use-force-to-imp",
                          where);
  const fluent::Arguments values = {{"workspace", report_.workspace},
                                    {"project", report_.project},
                                    {"sessions", report_.imported_sessions},
                                    {"events", report_.imported_events},
                                    {"failed", report_.failed_sessions},
                                    {"capped", report_.skipped_for_cap},
                                    {"refused", report_.refused_events},
                                    {"oversized", report_.oversized_records}};
  if (report_.dry_run)
    return localizer.text(
        "cli-backfill-orvane-would-import-local-session-s-into-dry-run",
        {{"value0", report_.selected}, {"value1", report_.workspace}, {"value2", report_.project}});
  if (report_.imported_sessions + report_.failed_sessions == 0)
    return localizer.text("cli-backfill-orvane-no-local-session-history-found-to-backfill-for", where);
  std::string text = localizer.text(
      report_.known_events == report_.imported_events && report_.failed_sessions == 0 ? "cli-backfill-nothing-new"
                                                                                      : "cli-backfill-imported",
      values);
  if (report_.failed_sessions > 0) text += " " + localizer.text("cli-backfill-some-failed", values);
  if (report_.skipped_for_cap > 0) text += " " + localizer.text("cli-backfill-some-capped", values);
  if (report_.refused_events > 0) text += " " + localizer.text("cli-backfill-some-refused", values);
  if (report_.oversized_records > 0) text += " " + localizer.text("cli-backfill-some-oversized", values);
  return text + " " + localizer.text("cli-backfill-opt-out");
}

void Backfill::print() const {
  if (args_.json)
    invocation_.print_json(record::to_json(report_));
  else if (!args_.quiet)
    write_stdout(terminal_safe_line(summary()) + "\n");
}

int Backfill::run() {
  show_life();
  if (args_.is_automatic && !invocation_.config.backfill_on_start) {
    if (!args_.dry_run) state_.note_done();
    return 0;
  }
  const Destination destination = this->destination();
  if (args_.is_automatic && !may_import_unasked(destination.target.url())) return 0;
  ServerClient server(destination.target, invocation_.localizer);
  const CommandScope scope = command_scope(invocation_, server, args_.workspace, args_.project, directory_);
  report_ = {.workspace = scope.workspace, .project = scope.project, .dry_run = args_.dry_run};
  report_.skipped_not_admitted = !is_admitted();
  report_.skipped_non_empty = !report_.skipped_not_admitted && !args_.force && !scope.is_new &&
                              !has_no_sessions(server, scope.workspace, scope.key);
  if (!report_.skipped_not_admitted && !report_.skipped_non_empty) {
    std::vector<LocalSession> found = sessions();
    report_.selected = found.size();
    if (!args_.dry_run) import(std::move(found), server, destination.name);
  }
  // Whatever has failed: one conversation that can't be read would bring all others again with each session.
  if (!args_.dry_run && !report_.skipped_not_admitted && !is_broken_off_) state_.note_done();
  if (claim_ && !is_broken_off_) state_.release(*claim_);
  print();
  if (report_.failed_sessions > 0)
    throw std::runtime_error(
        invocation_.localizer.text("cli-backfill-backfill-failed-to-import-of-selected-session-s",
                                   {{"value0", report_.failed_sessions}, {"value1", report_.selected}}));
  return 0;
}

int run(const BackfillArgs& args, Invocation& invocation) {
  const auto directory = working_directory(invocation.env);
  if (!directory) throw std::runtime_error(invocation.localizer.text("cli-scope-no-directory"));
  return Backfill(args, invocation, *directory).run();
}

}  // namespace

Command backfill_command() {
  using Args = BackfillArgs;
  return Command::of<Args>("backfill", run,
                           {
                               option<&Args::workspace>("workspace"),
                               option<&Args::project>("project"),
                               option<&Args::session>("session"),
                               flag<&Args::force>("force"),
                               flag<&Args::dry_run>("dry_run"),
                               option<&Args::max_sessions>("max_sessions"),
                               flag<&Args::json>("json"),
                               flag<&Args::quiet>("quiet"),
                               flag<&Args::is_automatic>("auto").hidden(),
                               option<&Args::inflight_claim>("inflight_claim").hidden(),
                               option<&Args::live_session>("live_session").hidden(),
                               option<&Args::server_url>("server_url").hidden(),
                               option<&Args::server_profile>("server_profile").hidden(),
                           });
}

}  // namespace orvane::cli
