/*
 * Brings what was said in an agent's session to the server, at its end or later from what was left
 * on disk. `save_run` finds the sessions of a run folder, opens a run on the server if there is
 * none yet, sends the events in portions and closes with a checkpoint. The folder is removed only
 * after that, so an error leaves it for `save_earlier_runs` to try again. Sessions attached to a
 * workstream go through `save_attached` instead, and get a folder only if their last save fails.
 */
#include "cli/workstreams/saving.h"

#include <map>
#include <set>
#include <system_error>

#include "base/error.h"
#include "base/pause.h"
#include "base/text.h"
#include "cli/checkout/checkout.h"
#include "cli/checkout/strangers_repository.h"
#include "cli/harness/session_stores.h"
#include "cli/hook/managed_run.h"
#include "cli/transcripts/reading.h"
#include "cli/workstreams/transcript.h"
#include "cli/workstreams/workstream.h"
#include "store/sessions/attached_runs.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using transcripts::LocalSession;

// `send` closes a post before it would pass either limit. A single event larger than the second
// still goes, in a post of its own.
constexpr std::size_t most_in_post = 400;
constexpr std::size_t most_bytes = 1024 * 1024;

// --- Which sessions they are ---------------------------------------------------------------------

// Whether it began in the run, and not before or elsewhere.
bool began_in(const LocalSession& session, const RunEntry& run) {
  // An event whose time can't be read leaves this empty, and the next one is tried. Without a
  // readable time the session doesn't count as begun in the run.
  std::optional<Micros> first;
  transcripts::read_session(session, [&](const transcripts::Event& event) {
    if (!first) first = parse_rfc3339(event.time);
  }, true);
  // Two seconds of slack: for a run started at 12:00:00, a first event at 11:59:59 still belongs
  // to it, one at 11:59:50 doesn't.
  return first && *first >= run.started_at - 2 * micros_per_second;
}

// Those of which the agent's hooks have told. Without hooks, the one that it went on with, and the only one that has begun
// since; when there are several, one may be somebody else's.
std::vector<LocalSession> sessions_of(const RunFolder& folder) {
  const RunEntry& run = folder.entry();
  std::vector<std::string> names = joined_sessions(folder.sessions());
  const bool is_told = !names.empty();
  if (!is_told && run.session) names = {*run.session};
  std::vector<LocalSession> sessions;
  for (const std::string& name : names)
    if (auto session = transcripts::find_local_session(run.agent, name, run.store, run.directory);
        session && transcripts::is_readable(*session))
      sessions.push_back(std::move(*session));
  // What the hooks told is final, even where none of those transcripts can be read; no guess is
  // added to it.
  if (is_told) return sessions;
  // File times may count from another epoch than `started_at`, so the run's age is taken off the
  // file clock's present time.
  const auto started = fs::file_time_type::clock::now() - std::chrono::microseconds(now_micros() - run.started_at);
  auto others = transcripts::find_local_sessions(run.agent, run.store, run.directory, std::chrono::steady_clock::now() + 5s);
  // `began_in` reads the transcript, so it comes last, after the tests that need only the id and
  // the file.
  std::erase_if(others, [&](const LocalSession& each) {
    return each.id == run.session || each.changed < started || !transcripts::is_readable(each) || !began_in(each, run);
  });
  if (others.size() == 1) sessions.push_back(std::move(others.front()));
  return sessions;
}

// --- Sending -------------------------------------------------------------------------------------

// By the user's own git, which knows what is to be ignored.
hooks::Checkpoint checkpoint_of(const std::string& directory) {
  hooks::Checkpoint checkpoint;
  try {
    const auto repository = find_repository(directory);
    // Another's repository gives an empty checkpoint, before git is run in it.
    if (!repository || repository->is_anothers) return checkpoint;
    const Finished git = StrangersGit(*repository)
                             .ask({"status", "--porcelain=v2", "--branch", "--no-renames", "--ignore-submodules=dirty"},
                                  {.drops_errors = true, .most_output = 1 << 20});
    constexpr std::size_t most_paths = 50;
    if (git.status != 0) return checkpoint;
    for (const std::string_view line : text::split(git.output, '\n')) {
      if (line.starts_with("# branch.oid ") && line.find("(initial)") == line.npos) checkpoint.head = line.substr(13);
      if (line.starts_with("# branch.head ")) checkpoint.branch = line.substr(14);
      // A path may hold spaces, so it is cut off after a fixed number of them: one in `? notes/my
      // plan.txt`, eight in a line that begins with `1 `, whose seven fields after the mark stand
      // before the path. `--no-renames` keeps out the lines for renames, which have another shape.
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

// Portions and the last post go to the same route; `complete` tells them apart.
std::string route_of(const Uuid& run) { return "/workstream/runs/" + run.text() + "/finish"; }

// Of 900 short events, 400 and 400 go ahead with `complete` off, and the last 100 go with `last`.
// Only `last` carries the cursor and the losses: if an earlier post fails, the server hasn't been
// told of a position beyond what it received. The result adds up what the server counted as
// imported, not what was sent.
std::uint64_t send(Conversation transcript, hooks::FinishRun last, const Uuid& run, ServerClient& server) {
  std::uint64_t saved = 0;
  hooks::FinishRun post;
  post.complete = false;
  const auto name_session = [&](hooks::FinishRun& finish) {
    if (!transcript.session.empty()) finish.native_session_id = transcript.session;
  };
  std::size_t bytes = 0;
  for (workstreams::NewEvent& event : transcript.events) {
    // The 512 bytes allow for what surrounds the content. Events of 300,000 bytes count 300,512
    // each, so three fit and the fourth would pass 1,048,576.
    const std::size_t size = event.content.size() + 512;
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
  // The place comes from the entry and replaces the one just worked out, so the run goes where it
  // was meant to when the agent started.
  start.place = entry.place;
  start.cwd = entry.directory;
  start.agent = entry.agent;
  start.workstream = entry.workstream;
  start.lease_owner = lease_owner(env);
  managed_runs::Started started;
  try {
    started = server.post_json<managed_runs::Started>("/workstream/runs", start);
  } catch (const std::exception& error) {
    if (!start.workstream || !is_json_not_found(error)) throw;
    // `exchange` also empties `workstream`, so the second request asks for a new one of that name
    // and no longer for an existing one.
    start.new_workstream = std::exchange(start.workstream, std::nullopt);  // its user wanted a new one
    started = server.post_json<managed_runs::Started>("/workstream/runs", start);
  }
  entry.run_id = started.run_id;
  entry.workstream = started.workstream_name;
  // Written before anything is sent: if sending fails, the next try goes on with this run instead
  // of opening a second one.
  run.write(entry);
}

}  // namespace

// Goes by the same search as `save_run`, and so may read transcripts.
bool has_sessions(const RunFolder& run) { return !sessions_of(run).empty(); }

SavedRun save_run(RunFolder& run, ServerClient& server, const Invocation& invocation) {
  const std::vector<LocalSession> sessions = sessions_of(run);
  // A run that the server has never heard of is worth one only for what was said in it.
  if (!run.entry().run_id && sessions.empty()) {
    run.remove();
    return {.is_heard_of = false};
  }
  if (!run.entry().run_id) begin_now(run, server, invocation.env);
  // Taken after `begin_now`, which writes the entry anew; from here on `run_id` is set.
  const RunEntry& entry = run.entry();
  SavedRun saved{.workstream = entry.workstream.value_or(""), .sessions = joined_sessions(run.sessions())};
  saved.is_heard_of = !sessions.empty() || !saved.sessions.empty();
  // False only where the hooks told of sessions but no transcript could be read.
  saved.is_read = !sessions.empty() || saved.sessions.empty();
  if (saved.sessions.empty())
    for (const LocalSession& session : sessions) saved.sessions.push_back(session.id);
  hooks::FinishRun unfinished;
  unfinished.complete = false;
  hooks::FinishRun finish;
  finish.checkpoint = checkpoint_of(entry.directory);
  finish.exit_code = entry.exit_code;
  const Uuid id = *entry.run_id;
  for (const LocalSession& session : sessions) {
    // The server has what was before.
    const auto known = session.id == entry.session ? entry.source_cursor : std::nullopt;
    Conversation transcript = read_transcript(session, entry.directory, known, invocation);
    saved.is_used |= !transcript.events.empty();
    // Each session is sent by itself, but only the last one brings the checkpoint and exit code.
    // With three sessions, the first two go with `unfinished`, since the run must stay open for
    // the third.
    saved.events += send(std::move(transcript), &session == &sessions.back() ? finish : unfinished, id, server);
  }
  // Without a readable transcript the run still has to be closed.
  if (sessions.empty()) send({}, finish, id, server);
  saved.is_linked = server.get_json<hooks::RunStatus>("/workstream/runs/" + id.text()).native_session_linked;
  if (!saved.sessions.empty())
    remember_store(invocation.config.data_dir, {entry.server, entry.agent, saved.sessions.back()}, entry.store);
  run.remove();
  return saved;
}

namespace {

// Returns how many events the server did not have. `is_late`: others may have gone on in the workstream since its end.
std::uint64_t save_attached(const AttachedSession& attached, const fs::path& store, bool is_late, ServerClient& server,
                            const Invocation& invocation) {
  const auto answer = server.request("POST", "/hook/attach/poll", {{"agent", std::string(record::name(attached.agent))},
                                                                   {"session_id", attached.id},
                                                                   {"ws_idle", attached.silence}});
  const auto place = record::from_json<attached_runs::Attachment>(json::parse(answer.body));
  // A late save goes on although the attachment is no longer active; without a run there is
  // nowhere to send to.
  if (!place.run_id || (place.state != attached_runs::State::active && !is_late)) return 0;
  // Where the transcript can't be read, the server gets back its own cursor, so its position
  // doesn't move.
  Conversation transcript{.session = attached.id, .cursor = place.source_cursor};
  const auto session = transcripts::find_local_session(attached.agent, attached.id, store, attached.directory);
  if (session && transcripts::is_readable(*session))
    transcript = read_transcript(*session, attached.directory, place.source_cursor, invocation);
  hooks::FinishRun finish;
  finish.complete = attached.has_ended;
  if (attached.has_ended) {
    finish.checkpoint = checkpoint_of(attached.directory);
    finish.exit_code = 0;
  }
  return send(std::move(transcript), std::move(finish), *place.run_id, server);
}

// One that doesn't pass by itself, as a busy workstream does.
bool is_refusal(const std::exception& error) {
  // These may pass with time, as 409 does for a busy workstream, so the run stays in line. A
  // status such as 400 counts as a refusal unless `is_server_in_trouble` says otherwise.
  static const std::set<int> passing = {401, 408, 409, 429};
  const auto* answer = find_in_chain<ServerResponseError>(error);
  return answer && !is_server_in_trouble(error) && !passing.contains(answer->status);
}

SavedRun save_earlier_run(RunFolder& run, ServerClient& server, const Invocation& invocation) {
  // Its folder is written only after the session's end, so it is closed here, and late.
  if (const RunEntry& entry = run.entry(); entry.is_attached) {
    const AttachedSession attached{.agent = entry.agent, .id = entry.session.value_or(""), .directory = entry.directory,
                                   .has_ended = true};
    SavedRun saved{.events = save_attached(attached, entry.store, true, server, invocation), .sessions = {attached.id}};
    run.remove();
    return saved;
  }
  try {
    return save_run(run, server, invocation);
  } catch (const std::exception& error) {
    if (!run.entry().run_id || !is_json_not_found(error)) throw;
    // The server's data was put aside meanwhile.
    RunEntry anew = run.entry();
    // The old cursor belongs to the lost run. Without it the transcript is read from the
    // beginning, and without the id `save_run` opens a new run.
    anew.run_id.reset();
    anew.source_cursor.reset();
    run.write(anew);
    return save_run(run, server, invocation);
  }
}

// On a full disk that has to wait until somebody makes room.
void keep_for_later(const RunEntry& run, const fs::path& data_dir) {
  // Four tries in all, with pauses of 5, 30 and 120 seconds between them. The last stands outside
  // the `try`, so its error reaches the caller.
  for (const auto pause : {5s, 30s, 120s}) {
    try {
      RunFolder::create(data_dir, run);
      return;
    } catch (const std::system_error&) {
      pause_for(pause, {});
    }
  }
  RunFolder::create(data_dir, run);
}

// The mark keeps `save_earlier_runs` from trying this run again when it is called for a directory;
// a call without one still does.
void note_refusal(RunFolder& run) {
  RunEntry refused = run.entry();
  refused.was_refused = true;
  try {
    run.write(refused);
  } catch (const std::system_error&) {  // then it is tried once more; an agent waits for its start
  }
}

}  // namespace

void save_attached_session(const AttachedSession& attached, const Invocation& invocation) {
  const ServerTarget target = agents_server(invocation, attached.directory);
  const fs::path store = transcripts::store_of(attached.agent, invocation.env);
  try {
    ServerClient server(target, invocation.localizer, 60s);
    save_attached(attached, store, false, server, invocation);
  } catch (const std::exception&) {
    // A session that goes on leaves nothing on disk. For one that has ended, `is_attached` later
    // leads `save_earlier_run` back to `save_attached`.
    if (attached.has_ended)
      keep_for_later({.server = target.url(),
                      .agent = attached.agent,
                      .directory = attached.directory,
                      .store = store,
                      .place = checkout_request(attached.directory, invocation.env).place,
                      .started_at = now_micros(),
                      .session = attached.id,
                      .exit_code = 0,
                      .is_attached = true},
                     invocation.config.data_dir);
    throw;
  }
  // Reached only after the save has worked, so the server is known to answer.
  save_earlier_runs(invocation, attached.directory);
}

// With a directory, only its own runs that weren't refused are tried, and failures are told at
// once. Without one, each run left behind is tried, and the caller gets the failures in the
// result. A server that is away leaves both `saved` and `failure` empty: the run simply waits.
std::vector<EarlierRun> save_earlier_runs(const Invocation& invocation, const std::optional<fs::path>& directory) {
  std::vector<EarlierRun> runs;
  std::map<std::string, bool> is_there;
  for (RunFolder& run : RunFolder::left_behind(invocation.config.data_dir)) {
    if (directory && (run.entry().directory != *directory || run.entry().was_refused)) continue;
    // Copied before saving, since that removes the folder.
    EarlierRun earlier{run.entry(), run.entry().session};
    if (auto joined = joined_sessions(run.sessions()); !joined.empty()) earlier.session = std::move(joined.back());
    try {
      const ServerTarget target = agents_server(invocation, run.entry().directory, 2s);
      const bool is_its_own = target.url() == run.entry().server;
      if (directory && !is_its_own) continue;  // `orvane recover` tells of it
      // Each server is tried once per call, however many runs wait for it.
      const auto [known, is_new] = is_there.try_emplace(target.url());
      if (is_new) known->second = answers(target, invocation);
      if (known->second) {
        ServerClient server(target, invocation.localizer, 60s);
        if (!is_its_own)
          throw std::runtime_error(
              invocation.localizer.text("cli-run-other-server", {{"server", redact_url(run.entry().server)}}));
        earlier.saved = save_earlier_run(run, server, invocation);
        if (!earlier.saved->sessions.empty()) earlier.session = earlier.saved->sessions.back();
      }
    } catch (const std::exception& error) {
      if (!is_server_away(error)) earlier.failure = describe(error);
      // Only a lasting refusal by the server is marked; the error about another server, thrown
      // above, isn't one.
      if (is_refusal(error)) note_refusal(run);
    }
    if (!earlier.failure.empty() && directory)
      invocation.note("cli-run-still-waits", {{"agent", std::string(label_of(earlier.entry.agent))},
                                              {"directory", earlier.entry.directory},
                                              {"error", earlier.failure}});
    runs.push_back(std::move(earlier));
  }
  return runs;
}

}  // namespace orvane::cli
