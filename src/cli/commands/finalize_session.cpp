/*
 * Ends sessions that the server still lists as open, or a single named one. For each it first
 * delivers the events that wait locally, then replays what a local transcript can add, and only
 * then sends the session-end event, so that nothing belonging to the session comes after its end.
 * The end goes through the same outbox as other events and is checked against the server
 * afterwards. A failed delivery or a refused end stops the run; a failed replay does not.
 */
#include "cli/commands/finalize_session.h"

#include <algorithm>
#include <fmt/format.h>

#include "admin/open_sessions.h"
#include "base/digest.h"
#include "base/error.h"
#include "base/uuid.h"
#include "cli/checkout/checkout.h"
#include "cli/hook/agent_event.h"
#include "cli/hook/cut_off_session.h"
#include "cli/hook/drain.h"
#include "cli/hook/outbox.h"
#include "cli/hook/session_import.h"
#include "cli/server/command_scope.h"
#include "cli/transcripts/reading.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using Session = admin::OpenSessions::Session;

struct FinalizeSessionArgs {
  AgentKind agent = AgentKind::codex;
  std::optional<std::string> workspace;
  std::optional<std::string> project;
  bool all_owners = false;
  bool all = false;
  std::optional<Uuid> session_id;
  bool reopen = false;
  bool json = false;
};

struct Summary {
  std::string workspace;
  std::string project;
  AgentKind agent;
  std::vector<std::string> finalized;

  static const record::Table& table() {
    static const auto table = record::Table::of<Summary>("FinalizeSessionSummary", {
        record::required<&Summary::workspace>("workspace"),
        record::required<&Summary::project>("project"),
        record::required<&Summary::agent>("agent"),
        record::required<&Summary::finalized>("finalized"),
    });
    return table;
  }
};

// Holds the state of one run. It keeps references to the arguments and the invocation, which must
// outlive it. Members are initialised in the order of their declaration, and each builds on
// earlier ones: directory_, then choice_, then server_, then outbox_, which reads choice_ through
// chosen(). Reordering the fields would read them before they exist.
class Finalizer {
 public:
  Finalizer(const FinalizeSessionArgs& args, const Invocation& invocation, fs::path directory)
      : args_(args), invocation_(invocation), directory_(std::move(directory)),
        choice_(server_for_directory(invocation.config.data_dir, directory_, invocation.env)),
        server_(server_for_checkout(invocation, directory_), invocation.localizer),
        outbox_(chosen(), server_.target().url(), {}, invocation.config, invocation.env) {}

  Summary run();

 private:
  // Null both when no choice was made and when the choice is something other than a ChosenServer.
  const ChosenServer* chosen() const { return choice_ ? std::get_if<ChosenServer>(&*choice_) : nullptr; }
  std::vector<Session> find(const std::optional<std::string>& session, bool include_ended);
  void deliver() const;
  void add_missed(const Session& session);
  void end(const Session& session);

  const FinalizeSessionArgs& args_;
  const Invocation& invocation_;
  const fs::path directory_;
  const std::optional<ServerChoice> choice_;
  ServerClient server_;
  const Outbox outbox_;
  // Set at the start of run(); find() and end() build their queries from it and must not be called
  // earlier.
  CommandScope scope_;
  // Filled by the first add_missed() that needs it and kept for the later sessions, so the
  // transcripts are searched for once at most.
  std::optional<std::vector<transcripts::LocalSession>> local_;
};

// With a session given, "all" is sent as false whatever the arguments say, so the query stays with
// that one session.
std::vector<Session> Finalizer::find(const std::optional<std::string>& session, bool include_ended) {
  const auto word = [](bool value) { return std::string(value ? "true" : "false"); };
  QueryPairs query = {{"workspace", scope_.workspace},
                      {"project", scope_.key},
                      {"agent", std::string(record::name(args_.agent))},
                      {"all", word(args_.all && !session)},
                      {"all_owners", word(args_.all_owners)},
                      {"include_ended", word(include_ended)}};
  if (session) query.emplace_back("session_id", *session);
  return server_.get_json<admin::OpenSessions>("/admin/open-sessions", query).sessions;
}

// What waits here belongs to the sessions that are to end.
void Finalizer::deliver() const {
  // Allows 300 seconds for the whole queue and 30 for one event. Troubles are told first, since
  // the exception says only that something is left; a single waiting event is enough to throw.
  const DrainReport report = drain(invocation_, {.all = 300s, .one_event = 30s, .turn = 30s}, outbox_.queue());
  for (const DeliveryTrouble& trouble : report.troubles) tell_of(trouble, invocation_);
  if (report.waiting > 0) throw std::runtime_error(invocation_.localizer.text("cli-finalize-session-undelivered"));
}

// Hooks don't tell everything of every agent, and may have been missing for a while.
void Finalizer::add_missed(const Session& session) {
  if (args_.all_owners) return;  // their transcripts are on other machines
  // The search takes a point in time as its limit, and the largest one means that it is not cut
  // short.
  constexpr auto never = std::chrono::steady_clock::time_point::max();
  if (!local_) local_ = transcripts::find_local_sessions(directory_, never, invocation_.env);
  // The agent's own session id is turned into a UUID before comparing, because the server knows
  // the session by that form.
  const auto local = std::ranges::find_if(*local_, [&](const transcripts::LocalSession& each) {
    return each.agent == args_.agent && transcripts::is_readable(each) &&
           session_uuid_from_native(each.id).text() == session.session_id;
  });
  // Without a readable local transcript there is nothing to add, and the session is ended all the
  // same.
  if (local == local_->end()) return;
  try {
    // The import must not end the session itself: end() does that, with a check of the outcome.
    import_session(*local, {.invocation = invocation_,
                            .server = server_,
                            .server_name = chosen() ? chosen()->name : "",
                            .ends = false});
  } catch (const std::exception& error) {
    // Caught here so that an unreadable or refused transcript costs only the missing prompts, not
    // the end of the session.
    invocation_.note("cli-finalize-session-orvane-could-not-replay-the-prompts-of-session-error-finalizing-without-t",
                     {{"value0", session.session_id}, {"value1", describe(error)}});
  }
}

void Finalizer::end(const Session& session) {
  const std::string directory = session.cwd.value_or(directory_.native());
  // The ingest key is made from a new UUID on each call, so ending the same session again counts
  // as a new event.
  std::string query = fmt::format("event=session-end&agent={}&cwd={}&workspace={}&project={}&ingest_key={}",
                                  record::name(args_.agent), percent_encode(directory),
                                  percent_encode(scope_.workspace), percent_encode(scope_.project),
                                  digest::hex(Uuid::generate().bytes));
  if (args_.all_owners) query += "&all_owners=true";
  json::Value payload = end_of({session.session_id, args_.agent, directory}, invocation_.config.data_dir, invocation_.env);
  // Id and directory are set last and replace what end_of() may have put there, so the payload
  // agrees with the server's session and with the query.
  payload.get_object()["session_id"] = session.session_id;
  payload.get_object()["cwd"] = directory;
  outbox_.add(query, payload);
  // Has to come before the check below: while the event still waits in the outbox, the server
  // would list the session as open.
  deliver();
  // Asks for this session among the open ones only; if it is still there, the end was refused. A
  // reopen run skips the check.
  if (!args_.reopen && !find(session.session_id, false).empty())
    throw std::runtime_error(
        invocation_.localizer.text("cli-finalize-session-refused", {{"session", session.session_id}}));
  // Reached only when the end was delivered and not refused, so a failed attempt leaves the
  // remembered id in place.
  forget_own_session_id(args_.agent, invocation_.config.data_dir, session.session_id);
}

Summary Finalizer::run() {
  scope_ = command_scope(invocation_, server_, args_.workspace, args_.project, directory_);
  Summary summary{scope_.workspace, scope_.project, args_.agent, {}};
  // For a new scope the server is not asked for sessions, and the summary stays empty.
  if (scope_.is_new) return summary;
  const auto wanted = args_.session_id ? std::optional(args_.session_id->text()) : std::nullopt;
  std::vector<Session> sessions;
  try {
    // Reopen also looks among ended sessions, which would otherwise not be found to be ended
    // again.
    sessions = find(wanted, args_.reopen);
  } catch (const std::exception& error) {
    // A JSON "not found" counts as no sessions; other errors go on to the caller.
    if (!is_json_not_found(error)) throw;
  }
  if (!sessions.empty()) deliver();
  for (const Session& session : sessions) {
    add_missed(session);
    end(session);
    // Added only after end() returned. If a later session throws, the earlier ones stay ended, but
    // no summary is printed.
    summary.finalized.push_back(session.session_id);
  }
  return summary;
}

int run(const FinalizeSessionArgs& args, Invocation& invocation) {
  const auto directory = working_directory(invocation.env);
  if (!directory) throw std::runtime_error(invocation.localizer.text("cli-scope-no-directory"));
  const Summary summary = Finalizer(args, invocation, *directory).run();
  if (args.json) {
    invocation.print_json(record::to_json(summary));
    return 0;
  }
  const std::string agent(record::name(summary.agent));
  if (summary.finalized.empty())
    invocation.say("cli-finalize-session-no-open-sessions-matched",
                   {{"value0", agent}, {"value1", summary.workspace}, {"value2", summary.project}});
  else
    invocation.say("cli-finalize-session-finalized-session-s-for", {{"value0", summary.finalized.size()},
                                                                    {"value1", agent},
                                                                    {"value2", summary.workspace},
                                                                    {"value3", summary.project}});
  for (const std::string& session : summary.finalized) write_stdout("  - " + terminal_safe_line(session) + "\n");
  return 0;
}

}  // namespace

Command finalize_session_command() {
  using Args = FinalizeSessionArgs;
  return Command::of<Args>("finalize-session", run,
                           {
                               option<&Args::agent>("agent"),
                               option<&Args::workspace>("workspace"),
                               option<&Args::project>("project"),
                               flag<&Args::all_owners>("all_owners"),
                               flag<&Args::all>("all").excludes({"session_id"}),
                               option<&Args::session_id>("session_id"),
                               flag<&Args::reopen>("reopen").only_with("session_id"),
                               flag<&Args::json>("json"),
                           });
}

}  // namespace orvane::cli
