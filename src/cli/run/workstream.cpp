/*
 * Brings the sessions of a run to the server: finds the agent's own session files, reads them into
 * events, leaves out what the capture rules drop, and posts the rest in batches to the run's
 * finish route. save_run begins the run first if it has no id yet, and removes its folder only
 * after the last answer, so that whatever throws before leaves it for save_earlier_runs.
 * save_attached_session goes the same way through Reading and send, without a folder. The source
 * cursor, the id of a record, tells Reading where to go on.
 */
#include "cli/run/workstream.h"

#include <deque>
#include <map>
#include <fmt/format.h>
#include <unistd.h>

#include "base/child_process.h"
#include "base/digest.h"
#include "base/error.h"
#include "base/text.h"
#include "cli/checkout/checkout.h"
#include "cli/hook/managed_run.h"
#include "cli/hook/patience.h"
#include "cli/hook/session_import.h"
#include "cli/settings/capture_mode.h"
#include "cli/settings/server_profiles.h"
#include "cli/transcripts/forms.h"
#include "cli/transcripts/reading.h"
#include "core/agents/tool_call.h"
#include "hooks/tool_output.h"
#include "store/sessions/attached_runs.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using transcripts::LocalSession;
using workstreams::EventKind;
using workstreams::NewEvent;

// Of one session: whoever goes on with one of a year wants to hear of the end.
constexpr std::size_t most_events = 2000;
constexpr std::size_t most_in_post = 400;
// Measured before JSON escaping, with 512 added for each event: texts of full length count 66048
// each, so 15 of them fit and the sixteenth opens the next post.
constexpr std::size_t most_bytes = 1024 * 1024;
constexpr std::size_t longest_text = 64 * 1024;

// --- What a session holds ------------------------------------------------------------------------

std::string input_text(const json::Value& payload) {
  const auto call = read_tool_call(payload);
  return call && call->input ? json::write(*call->input) : "";
}

// What send() needs of one session. The cursor may be newer than the last event in the queue,
// because blank messages move it without being queued.
struct Transcript {
  std::string session;
  std::deque<NewEvent> events{};
  std::optional<std::string> cursor{};  // the last record
  std::vector<std::string> losses{};
};

// Good for one call of transcript(), which moves the result out. It holds references to the
// session, the run and the invocation, so these must outlive it.
class Reading {
 public:
  Reading(const LocalSession& session, const RunEntry& run, const Invocation& invocation)
      : session_(session), run_(run), invocation_(invocation),
        choice_(server_for_directory(invocation.config.data_dir, run.directory, invocation.env)),
        needs_marker_(stored_capture_mode(invocation.config.data_dir) == CaptureMode::allowlist),
        transcript_{.session = session.id} {}

  Transcript transcript() {
    // The server has what was before. If that is gone by now, it gets all.
    if (run_.session == session_.id) skipped_until_ = run_.source_cursor;
    const auto read = [&] {
      return transcripts::read_session(session_, [&](transcripts::Event&& event) { add(std::move(event)); }, true);
    };
    std::size_t skipped = read();
    // The cursor is still set only if no event carried it, and then the first pass has added
    // nothing, so a second one doubles nothing. With cursor r7 and records r1 to r9, one pass
    // takes r8 and r9; if the file now begins at r8, the second pass takes all of it. The count of
    // skipped records is replaced, not added up, as both passes go over the same file.
    if (std::exchange(skipped_until_, std::nullopt)) skipped = read();
    // Nothing new was kept: the old cursor is handed on, or the last post would go without one.
    if (!transcript_.cursor && run_.session == session_.id) transcript_.cursor = run_.source_cursor;
    if (skipped > 0) transcript_.losses.push_back(fmt::format("{} records were too long to be read", skipped));
    if (left_out_ > 0) transcript_.losses.push_back(fmt::format("{} older events were left out", left_out_));
    return std::move(transcript_);
  }

 private:
  void add(transcripts::Event&& event) {
    if (skipped_until_) {
      // The event with the cursor's id is dropped as well, since the server has it; taking starts
      // with the one after.
      if (event.id == *skipped_until_) skipped_until_.reset();
      return;
    }
    // Copied out first, because the event is moved into payload_of further down.
    const std::string id = event.id, time = event.time, call_id = event.call;
    const HookEvent kind = event.kind;
    AgentEvent told{.agent = session_.agent, .kind = kind, .session = session_.id,
                    .directory = event.directory.empty() ? run_.directory : event.directory};
    told.payload = payload_of(session_.agent, std::move(event));
    json::Object& members = told.payload.get_object();
    members["session_id"] = session_.id;
    members["cwd"] = told.directory.native();
    const JudgedEvent judged =
        judge_event(told, {.data_dir = invocation_.config.data_dir, .env = invocation_.env, .leaves_notes = false});
    // Dropped records don't move the cursor. Those after the last kept one are read and judged
    // again next time.
    if (judged.record.disposition != capture::Disposition::keep || !is_for_server(judged, server_name(), needs_marker_))
      return;
    transcript_.cursor = id;
    // Where the form copies records, the bare id makes a copy in another session the same event.
    // Elsewhere the session is put in front, so record 7 of s1 becomes s1/7 and can't be taken for
    // record 7 of s2.
    NewEvent entry{.event_id = session_.form->copies_records ? id : session_.id + "/" + id,
                   .agent = session_.agent,
                   .native_session_id = session_.id,
                   .kind = EventKind::message};
    if (!time.empty()) entry.occurred_at = time;
    fill(entry, kind, told.payload);
    // Only after fill(), which replaces the metadata with a new object.
    if (!call_id.empty()) entry.metadata.get_object()["tool_call_id"] = call_id;
    entry.content = std::string(text::first_bytes(entry.content, longest_text));
    // Blank messages are dropped after they have moved the cursor; tool calls and results stay
    // even without text.
    if (text::is_blank(entry.content) && entry.kind == EventKind::message) return;
    transcript_.events.push_back(std::move(entry));
    // The oldest go first: of 2003 events the last 2000 are kept, and the losses tell of 3 left
    // out.
    if (transcript_.events.size() > most_events) {
      transcript_.events.pop_front();
      ++left_out_;
    }
  }

  // Kinds not named in the switch are taken for something the user said. For those and for stop
  // the entry keeps the kind it came with, message.
  void fill(NewEvent& entry, HookEvent kind, const json::Value& payload) const {
    entry.metadata = json::Object();
    if (const auto call = read_tool_call(payload)) entry.metadata.get_object()["tool"] = call->name;
    switch (kind) {
      case HookEvent::pre_tool_use:
        entry.kind = EventKind::tool_call;
        entry.content = input_text(payload);
        break;
      case HookEvent::post_tool_use:
        entry.kind = EventKind::tool_result;
        entry.content = hooks::tool_output(session_.agent, payload);
        break;
      case HookEvent::stop:
        entry.role = "assistant";
        entry.content = json::text_of(payload, "last_assistant_message");
        break;
      default:
        entry.role = "user";
        entry.content = json::text_of(payload, "prompt");
    }
  }

  std::string_view server_name() const {
    const auto* chosen = choice_ ? std::get_if<ChosenServer>(&*choice_) : nullptr;
    return chosen ? std::string_view(chosen->name) : "";
  }

  const LocalSession& session_;
  const RunEntry& run_;
  const Invocation& invocation_;
  const std::optional<ServerChoice> choice_;
  const bool needs_marker_;
  Transcript transcript_;
  std::optional<std::string> skipped_until_;
  std::size_t left_out_ = 0;
};

// --- Which sessions they are ---------------------------------------------------------------------

// Whether it began in the run, and not before or elsewhere.
bool began_in(const LocalSession& session, const RunEntry& run) {
  // The first event with a time that can be parsed decides; where none has one, the session
  // doesn't count.
  std::optional<Micros> first;
  transcripts::read_session(session, [&](const transcripts::Event& event) {
    if (!first) first = parse_rfc3339(event.time);
  }, true);
  // Two seconds are allowed for: if the run began at 100 s, a first event at 98 s counts, one at
  // 97 s doesn't.
  return first && *first >= run.started_at - 2 * micros_per_second;
}

// Those of which the agent's hooks have told. Without hooks, the only one that has begun since; when there are several,
// one may be somebody else's.
std::vector<LocalSession> sessions_of(const RunFolder& folder, const ProcessEnv& env) {
  const RunEntry& run = folder.entry();
  std::vector<std::string> names = joined_sessions(folder.sessions());
  if (names.empty() && run.session) names = {*run.session};
  std::vector<LocalSession> sessions;
  for (const std::string& name : names)
    if (auto session = transcripts::find_local_session(run.agent, name, run.directory, env);
        session && transcripts::is_readable(*session))
      sessions.push_back(std::move(*session));
  // Known names end it here even if none of their files could be read; a search might turn up
  // somebody else's session.
  if (!names.empty()) return sessions;
  // File times have a clock of their own, so the run's age is taken off that clock's present:
  // begun 90 s ago gives its now minus 90 s.
  const auto started = fs::file_time_type::clock::now() - std::chrono::microseconds(now_micros() - run.started_at);
  for (LocalSession& session :
       transcripts::find_local_sessions(run.directory, std::chrono::steady_clock::now() + 5s, env))
    if (session.agent == run.agent && session.changed >= started && transcripts::is_readable(session) &&
        began_in(session, run))
      sessions.push_back(std::move(session));
  if (sessions.size() > 1) sessions.clear();
  return sessions;
}

// --- Sending -------------------------------------------------------------------------------------

// By the user's own git, which knows what is to be ignored. Nothing in the repository may make it start anything.
hooks::Checkpoint checkpoint_of(const std::string& directory) {
  hooks::Checkpoint checkpoint;
  try {
    // An empty core.fsmonitor overrides a program that the repository's configuration may name
    // there. With --no-renames git writes no lines of type 2, which hold two paths and which the
    // loop below doesn't parse.
    const Finished git = run_program({"git", "-c", "core.fsmonitor=", "-c", "core.hooksPath=/dev/null", "status",
                                      "--porcelain=v2", "--branch", "--no-renames"},
                                     {.directory = directory, .drops_errors = true, .time = 3s, .most_output = 1 << 20});
    constexpr std::size_t most_paths = 50;
    if (git.status != 0) return checkpoint;
    for (const std::string_view line : text::split(git.output, '\n')) {
      if (line.starts_with("# branch.oid ") && line.find("(initial)") == line.npos) checkpoint.head = line.substr(13);
      if (line.starts_with("# branch.head ")) checkpoint.branch = line.substr(14);
      // How many fields stand before the path. A line of type 1 has eight, so what follows its
      // eighth space is the path, and a name such as "a b.txt" keeps its own space. In "? new.txt"
      // the path follows the first space. Other lines count 0 and add no path.
      const std::size_t fields = line.starts_with("? ") ? 1 : line.starts_with("1 ") ? 8 : 0;
      std::size_t at = 0;
      for (std::size_t i = 0; i < fields && at != line.npos; ++i) at = line.find(' ', at + (i > 0));
      if (fields > 0 && at != line.npos && checkpoint.changed_paths.size() < most_paths)
        checkpoint.changed_paths.emplace_back(line.substr(at + 1));
    }
  } catch (const std::exception&) {  // no git here, or it takes too long
  }
  return checkpoint;
}

std::string route_of(const Uuid& run) { return "/workstream/runs/" + run.text() + "/finish"; }

// Returns how many events the server says it has imported, over all posts. Only the last post may
// complete the run, and only it carries the cursor and the losses, so a failure midway leaves no
// cursor beyond what has arrived. Events that are sent again keep their ids.
std::uint64_t send(Transcript transcript, hooks::FinishRun last, const Uuid& run, ServerClient& server) {
  std::uint64_t saved = 0;
  hooks::FinishRun post;
  post.complete = false;
  const auto name_session = [&](hooks::FinishRun& finish) {
    if (!transcript.session.empty()) finish.native_session_id = transcript.session;
  };
  std::size_t bytes = 0;
  for (NewEvent& event : transcript.events) {
    const std::size_t size = event.content.size() + 512;
    // Closes the post before the event that would overfill it. Without the check for events, an
    // oversized first one would send an empty post.
    if (post.events.size() == most_in_post || (bytes + size > most_bytes && !post.events.empty())) {
      name_session(post);
      saved += server.post_json<managed_runs::Kept>(route_of(run), post).imported_events;
      post.events.clear();
      bytes = 0;
    }
    bytes += size;
    post.events.push_back(std::move(event));
  }
  last.events = std::move(post.events);
  last.source_cursor = transcript.cursor;
  last.losses = std::move(transcript.losses);
  name_session(last);
  return saved + server.post_json<managed_runs::Kept>(route_of(run), last).imported_events;
}

// A run that could not begin when its agent did.
void begin_now(RunFolder& run, ServerClient& server, const ProcessEnv& env) {
  RunEntry entry = run.entry();
  hooks::StartRun start;
  static_cast<hooks::CheckoutRequest&>(start) = checkout_request(entry.directory, env);
  start.place = entry.place;
  start.cwd = entry.directory;
  start.agent = entry.agent;
  start.workstream = entry.workstream;
  start.lease_owner = lease_owner(env);
  managed_runs::Started started;
  try {
    started = server.post_json<managed_runs::Started>("/workstream/runs", start);
  } catch (const std::exception& error) {
    // Another error, or one where no workstream was asked for, goes to the caller. Otherwise the
    // name moves from workstream to new_workstream, and the request is made once more.
    if (!start.workstream || !is_json_not_found(error)) throw;
    start.new_workstream = std::exchange(start.workstream, std::nullopt);  // its user wanted a new one
    started = server.post_json<managed_runs::Started>("/workstream/runs", start);
  }
  // Written at once: if a later step throws, the next try finds the id and doesn't begin a second
  // run.
  entry.run_id = started.run_id;
  entry.workstream = started.workstream_name;
  run.write(entry);
}

}  // namespace

ServerTarget agents_server(const Invocation& invocation, const std::optional<fs::path>& directory,
                           std::chrono::milliseconds patience) {
  ServerTarget target = server_for_checkout(invocation, directory, patience);
  if (target.credential.kind == Credential::Kind::own)
    target.credential = credential_for(target.url(), Sender::agent, invocation.config, invocation.env, patience);
  return target;
}

// Puts an event without content before the same rules that Reading applies. In allowlist mode a
// directory without a marker is kept out, too.
bool is_kept_out(const fs::path& directory, AgentKind agent, const Invocation& invocation) {
  const fs::path& data_dir = invocation.config.data_dir;
  AgentEvent event{.agent = agent, .kind = HookEvent::user_prompt, .directory = directory};
  event.payload = json::Object();
  const JudgedEvent judged = judge_event(event, {.data_dir = data_dir, .env = invocation.env, .leaves_notes = false});
  const bool needs_marker = stored_capture_mode(data_dir) == CaptureMode::allowlist;
  return judged.record.disposition == capture::Disposition::drop || (needs_marker && !judged.marker);
}

hooks::CheckoutRequest checkout_request(const fs::path& directory, const ProcessEnv& env,
                                        const std::optional<std::string>& workspace,
                                        const std::optional<std::string>& project) {
  EventProject place = find_event_project(directory, {}, env);
  if (project) place = {.workspace = place.workspace, .project = project};
  if (workspace) place.workspace = workspace;
  const auto [repository, tree] = fingerprints_of(directory);
  return {.place = project_query(directory, place).substr(1), .repo_fingerprint = repository, .worktree_fingerprint = tree};
}

std::string lease_owner(const ProcessEnv& env) {
  char name[256] = {};
  // One byte less than the buffer is passed, so a name cut short still ends in zero. Without a
  // name, HOSTNAME and then localhost stand in.
  std::string host = ::gethostname(name, sizeof name - 1) == 0 && name[0] ? name : env.text("HOSTNAME").value_or("localhost");
  if (host == "hook-attach") host.insert(0, "host-");  // the server means other sessions by that
  return fmt::format("{}:{}", host, ::getpid());
}

bool answers(const ServerTarget& server, const Invocation& invocation) {
  Patience patience(invocation.config.data_dir, server.url());
  const auto begin = std::chrono::steady_clock::now();
  try {
    ServerClient(server, invocation.localizer, patience.of(3s)).check_health();
    patience.learn(begin, true);
    return true;
  } catch (const std::exception&) {
    patience.learn(begin, false);
    return false;
  }
}

bool is_server_away(const std::exception& error) {
  if (server_transport_failed(error)) return true;
  const auto* refusal = find_in_chain<ServerResponseError>(error);
  // A 503 with an HTML page counts as a proxy's; with a JSON object as its body it counts as the
  // server's own, which is then there.
  return refusal && refusal->status >= 502 && refusal->status <= 504 && json::parse_or_null(refusal->body).is_null();
}

bool has_sessions(const RunFolder& run, const ProcessEnv& env) { return !sessions_of(run, env).empty(); }

SavedRun save_run(RunFolder& run, ServerClient& server, const Invocation& invocation) {
  const std::vector<LocalSession> sessions = sessions_of(run, invocation.env);
  // A run that the server has never heard of is worth one only for what was said in it.
  if (!run.entry().run_id && sessions.empty()) {
    run.remove();
    return {.is_heard_of = false};
  }
  if (!run.entry().run_id) begin_now(run, server, invocation.env);
  SavedRun saved{.workstream = run.entry().workstream.value_or(""), 
                 .is_heard_of = !sessions.empty() || !joined_sessions(run.sessions()).empty()};
  hooks::FinishRun unfinished;
  unfinished.complete = false;
  hooks::FinishRun finish;
  finish.checkpoint = checkpoint_of(run.entry().directory);
  finish.exit_code = run.entry().exit_code;
  const Uuid id = *run.entry().run_id;
  // Just the last session carries finish, recognised by its address in the vector; completing
  // earlier would end the run before the events of the others are there.
  for (const LocalSession& session : sessions)
    saved.events += send(Reading(session, run.entry(), invocation).transcript(),
                         &session == &sessions.back() ? finish : unfinished, id, server);
  if (sessions.empty()) send({}, finish, id, server);
  saved.is_linked = server.get_json<hooks::RunStatus>("/workstream/runs/" + id.text()).native_session_linked;
  run.remove();
  return saved;
}

void save_attached_session(const AttachedSession& attached, ServerClient& server, const Invocation& invocation) {
  const auto answer = server.request("POST", "/hook/attach/poll",
                                     {{"agent", std::string(record::name(attached.agent))}, {"session_id", attached.id}});
  const auto place = record::from_json<attached_runs::Attachment>(json::parse(answer.body));
  if (!place.run_id) return;
  // Not written to disk. It gives Reading the session and the cursor to go on from.
  const RunEntry run{.server = server.target().url(),
                     .run_id = place.run_id,
                     .agent = attached.agent,
                     .directory = attached.directory,
                     .started_at = now_micros(),
                     .session = attached.id,
                     .source_cursor = place.source_cursor};
  // Stands where the file can't be found or read: the post then has no events but hands the cursor
  // on.
  Transcript transcript{.session = attached.id, .cursor = place.source_cursor};
  if (const auto session = transcripts::find_local_session(attached.agent, attached.id, attached.directory, invocation.env);
      session && transcripts::is_readable(*session))
    transcript = Reading(*session, run, invocation).transcript();
  hooks::FinishRun finish;
  finish.complete = attached.has_ended;
  if (attached.has_ended) {
    finish.checkpoint = checkpoint_of(run.directory);
    finish.exit_code = 0;
  }
  send(std::move(transcript), std::move(finish), *place.run_id, server);
}

SavedRuns save_earlier_runs(const Invocation& invocation, const std::optional<fs::path>& directory) {
  SavedRuns result;
  // One answer for each URL, so ten runs of one server that is away cost one health check.
  std::map<std::string, bool> is_there;
  for (RunFolder& run : RunFolder::left_behind(invocation.config.data_dir)) {
    // With a directory, runs refused before are passed over; without one they are tried again.
    if (directory && (run.entry().directory != *directory || run.entry().was_refused)) continue;
    try {
      const ServerTarget target = agents_server(invocation, run.entry().directory, 2s);
      const bool is_its_own = target.url() == run.entry().server;
      if (directory && !is_its_own) continue;  // `orvane recover` tells of it
      const auto [known, is_new] = is_there.try_emplace(target.url());
      if (is_new) known->second = answers(target, invocation);
      if (!known->second) {
        ++result.waiting;
        continue;
      }
      ServerClient server(target, invocation.localizer, 60s);
      // Thrown inside the try, so it is counted as waiting and noted below.
      if (!is_its_own)
        throw std::runtime_error(invocation.localizer.text("cli-run-other-server", {{"server", redact_url(run.entry().server)}}));
      try {
        save_run(run, server, invocation);
      } catch (const std::exception& error) {
        // The server doesn't know the run's id. With id and cursor cleared, save_run begins a new
        // run and reads the session from its start. What this second try throws goes to the outer
        // catch.
        if (!run.entry().run_id || !is_json_not_found(error)) throw;
        // The server's data was put aside meanwhile.
        RunEntry anew = run.entry();
        anew.run_id.reset();
        anew.source_cursor.reset();
        run.write(anew);
        save_run(run, server, invocation);
      }
      ++result.saved;
    } catch (const std::exception& error) {
      ++result.waiting;
      // Marked so that later calls for a directory leave it alone.
      if (server_rejected(error) && !is_server_away(error)) {
        RunEntry refused = run.entry();
        refused.was_refused = true;
        run.write(refused);
      }
      if (!is_server_away(error))
        invocation.note("cli-run-still-waits", {{"agent", std::string(label_of(run.entry().agent))},
                                                {"directory", run.entry().directory},
                                                {"error", describe(error)}});
    }
  }
  return result;
}

}  // namespace orvane::cli
