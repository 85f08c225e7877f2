/*
 * Replays a recorded session to the server in the form that hooks use. run() has the transcript
 * read, and its events pass through both add() methods: the first turns a record into a hook's
 * event, the second judges it, builds its query and puts it in the queue. send() posts the queue
 * when a batch is full and once more at the end, and repeats what the server puts off. Keys are
 * computed from session, kind and record, so a second import yields the same ones. The time and
 * the start of the session carry over between events, so they must come in the transcript's order.
 */
#include "cli/hook/session_import.h"

#include <algorithm>
#include <fmt/format.h>
#include <thread>
#include <vector>

#include "base/digest.h"
#include "base/time.h"
#include "cli/hook/cut_off_session.h"
#include "cli/hook/delivery.h"
#include "cli/hook/judged_event.h"
#include "cli/settings/capture_mode.h"
#include "cli/transcripts/forms.h"
#include "cli/transcripts/reading.h"
#include "core/agents/payload.h"
#include "core/agents/tool_call.h"
#include "hooks/turn_end.h"

namespace orvane::cli {
namespace {

using namespace std::chrono_literals;
using capture::Disposition;
using transcripts::Event;

// As the server takes them in one request, with room for what stands around the events.
constexpr std::size_t most_in_batch = 256;
// Counts queries and payloads. A single event above this still goes out, alone in its batch,
// because send() does nothing with an empty queue.
constexpr std::size_t most_bytes = 4 * 1024 * 1024;

// What the event is called on its way: the transcript's own word for it, and the server's for the hook that tells
// the same.
struct Names {
  std::string_view event;
  std::string_view source;
};
// The source name is also part of the key, so another word here would make events that the server
// already has look new. Kinds that are not listed, such as a session's start, go by their own name
// in both places.
Names wire_names(HookEvent kind) {
  switch (kind) {
    case HookEvent::pre_tool_use: return {"backfill.tool_call", "tool_call"};
    case HookEvent::post_tool_use: return {"backfill.tool_result", "tool_result"};
    case HookEvent::stop: return {"backfill.assistant-message", "assistant-message"};
    case HookEvent::user_prompt: return {"user-prompt", "message"};
    default: return {record::name(kind), record::name(kind)};
  }
}

class SessionImport {
 public:
  SessionImport(const transcripts::LocalSession& session, const ImportOptions& options)
      : session_(session), options_(options),
        needs_marker_(stored_capture_mode(options.invocation.config.data_dir) == CaptureMode::allowlist),
        may_be_forged_(transcripts::may_be_forged(options.invocation.config.data_dir)) {}

  ImportedSession run();

 private:
  struct Item {
    std::string query;
    json::Value payload;
    std::size_t size;
    // False for the start and the end that the import adds itself. They are sent and retried like
    // the others, but not counted in the result.
    bool is_of_record;
  };

  void add(Event&& event);
  void add_boundary(HookEvent kind);
  void add(AgentEvent event, std::string_view id);
  std::string key(std::string_view kind, std::string_view id) const;
  void note_time(const std::string& time);
  void send();
  std::vector<std::string> post(const std::vector<Item>& items) const;

  const transcripts::LocalSession& session_;
  const ImportOptions& options_;
  const bool needs_marker_;
  const bool may_be_forged_;
  std::string last_time_;
  bool has_begun_ = false;
  std::vector<Item> items_;
  std::size_t bytes_ = 0;
  ImportedSession done_;
};

// --- Events --------------------------------------------------------------------------------------

// It lasts on the disks of servers: they know an event by it that comes again after years. A copied conversation
// keeps the names of its records, and is one.
std::string SessionImport::key(std::string_view kind, std::string_view id) const {
  // A start has the same id in all sessions, so the session must stay in its key even where
  // records are copied. Without it, all sessions of such a form would share one start and one end.
  const bool is_boundary = id == "boundary";
  const std::string_view session = session_.form->copies_records && !is_boundary ? "" : std::string_view(session_.id);
  // The prefix has 9 characters and the digest gives 55 of its 64, so a key is 64 characters long.
  return "recovery_" + digest::sha256_hex_of({"", session, kind, id}).substr(0, 55);
}

// What has no time of its own happened right after what came before it.
void SessionImport::note_time(const std::string& time) {
  if (time.empty()) return;
  // The first time that turns up is also given to the events still queued from before it, which
  // carry null until then.
  if (last_time_.empty())
    for (Item& item : items_) item.payload.get_object()["occurred_at"] = time;
  last_time_ = time;
}

void SessionImport::add(Event&& event) {
  if (!event.ends_turn) return;  // no hook tells what agents say between
  note_time(event.time);
  // Comes after note_time(), so that the start bears the time of the first event. A transcript
  // with nothing that passes the check above gets neither start nor end.
  if (!std::exchange(has_begun_, true)) add_boundary(HookEvent::session_start);
  // Copied, because the event is moved away below and the key needs its id afterwards.
  const std::string id = event.id;
  AgentEvent told{.agent = session_.agent,
                  .kind = event.kind,
                  .session = session_.id,
                  .directory = event.directory.empty() ? session_.directory : event.directory};
  told.payload = payload_of(session_.agent, std::move(event));
  add(std::move(told), id);
}

void SessionImport::add_boundary(HookEvent kind) {
  AgentEvent event{.agent = session_.agent, .kind = kind, .session = session_.id, .directory = session_.directory};
  event.payload = json::Object();
  if (kind == HookEvent::session_end)  // with the tokens that it has used
    event.payload = end_of({session_.id, session_.agent, session_.directory}, options_.invocation.config.data_dir,
                           options_.invocation.env);
  add(std::move(event), "boundary");
}

void SessionImport::add(AgentEvent event, std::string_view id) {
  json::Object& members = event.payload.get_object();
  members["session_id"] = session_.id;
  if (!event.directory.empty()) members["cwd"] = event.directory.native();
  if (tells_nothing(event.agent, event.kind, event.payload)) return;
  const Config& config = options_.invocation.config;
  JudgedEvent judged = judge_event(event, {.data_dir = config.data_dir, .env = options_.invocation.env});
  // Judged by the place's own rules, before a project named for the import takes over: that name
  // changes where an event is filed, not whether it may be sent.
  if (!is_for_server(judged, options_.server_name, needs_marker_)) return;
  if (const auto& named = options_.project) {
    judged.project = {.workspace = named->workspace,
                      .project = named->project,
                      .project_src = "marker",
                      .marker = judged.project.marker};
  }
  // No command line of a hook says here whether its user wants answers to be kept.
  bool has_answer = false;
  if (config.capture_assistant)
    has_answer = hooks::excerpt_answer(event.payload, event.agent, event.kind, Sanitizer());
  else
    hooks::remove_answer(event.payload);
  shorten(event.payload);
  // Null as long as no event has had a time; note_time() fills it in later for what is still
  // queued.
  event.payload.get_object()["occurred_at"] = last_time_.empty() ? json::Value() : json::Value(last_time_);

  const Names names = wire_names(event.kind);
  std::string query = event_query(names.event, record::name(event.agent), event, judged);
  query += fmt::format("&extension=orvane-backfill&source_event={}&ingest_key={}", names.source,
                       key(names.source, id));
  if (!options_.leaves_handoff) query += "&auto_handoff=0";
  if (has_answer) query += "&capture_assistant=1";
  // Whoever packed the checkout may have put its database there, too.
  const bool is_in_checkout = session_.form->database && session_.form->database->is_in_checkout;
  query += is_in_checkout || may_be_forged_ ? "&doubtful=1" : doubt_query(query, event.payload, options_.invocation.env);
  // Measured here, since query and payload are moved into the queue below.
  const std::size_t size = query.size() + json::write(event.payload).size();
  // Sends before the new event joins, so that the batch stays within both limits: with 256 in the
  // queue, the next event begins a new batch.
  if (items_.size() == most_in_batch || bytes_ + size > most_bytes) send();
  bytes_ += size;
  items_.push_back({std::move(query), std::move(event.payload), size, id != "boundary"});
}

// --- Sending -------------------------------------------------------------------------------------

// What became of each.
std::vector<std::string> SessionImport::post(const std::vector<Item>& items) const {
  const std::string url = options_.server.target().url() + "/hook?";
  json::Array body;
  // Events keep their own address and query within the batch. Their order matters, since send()
  // matches outcomes to items by position.
  for (const Item& item : items) body.push_back({{"url", url + item.query}, {"body", item.payload}});
  const auto reply = options_.server.request("POST", "/hook/batch", {}, json::Value(std::move(body)));
  const auto answer = read_batch_answer(reply.body, items.size());
  if (!answer) throw std::runtime_error(options_.invocation.localizer.text("cli-backfill-no-answer"));
  if (answer->failed) throw std::runtime_error(options_.invocation.localizer.text("cli-backfill-server-failed"));
  return answer->outcomes;
}

void SessionImport::send() {
  // A server that takes only so many events at a time leaves the others for later.
  constexpr int most_tries = 8;
  auto pause = 200ms;
  // Counts the tries in a row that got nothing through: progress sets it to 0, and the loop makes
  // that 1 again. If the queue never moves, the eighth post is the last, after waits of 0.2, 0.4,
  // 0.8, 1.6, 3.2, 5 and 5 seconds, 16.2 in all.
  for (int tries = 1; !items_.empty(); ++tries) {
    const std::vector<std::string> outcomes = post(items_);
    std::vector<Item> left;
    for (std::size_t i = 0; i < items_.size(); ++i) {
      const Reception reception = reception_of(outcomes[i]);
      // Ends the import at once, without further tries. What the server took before stays there,
      // and the next import sends it under the same keys.
      if (outcomes[i] == "dropped_unauthorized")
        throw std::runtime_error(options_.invocation.localizer.text("cli-backfill-unauthorized"));
      if (reception == Reception::again) {
        left.push_back(std::move(items_[i]));
      } else if (items_[i].is_of_record) {
        // A copied record belongs to the session from which it was copied.
        const bool is_known =
            outcomes[i] == "replayed" || (outcomes[i] == "dropped_collision" && session_.form->copies_records);
        // A replayed event counts both in `events` and in `known`. A collision in a form that does
        // not copy records is refused, unless reception_of() takes it for delivered.
        ++(is_known || reception == Reception::delivered ? done_.events : done_.refused);
        done_.known += is_known;
      }
    }
    if (left.size() < items_.size()) tries = 0;
    items_ = std::move(left);
    if (tries == most_tries) throw std::runtime_error(options_.invocation.localizer.text("cli-backfill-server-busy"));
    if (items_.empty()) break;
    std::this_thread::sleep_for(pause);
    pause = std::min(pause * 2, 5000ms);
  }
  bytes_ = 0;
}

ImportedSession SessionImport::run() {
  // Asked before the reading: an agent that stops in between may have written more than was read,
  // so its session is not ended here.
  const bool is_at_work = transcripts::is_at_work(session_);
  done_.skipped = transcripts::read_session(session_, [&](Event&& event) { add(std::move(event)); });
  // Whoever is still at work ends it.
  if (options_.ends && !is_at_work && has_begun_) add_boundary(HookEvent::session_end);
  send();
  return done_;
}

}  // namespace

json::Object payload_of(AgentKind agent, Event&& event) {
  json::Object payload;
  if (event.kind == HookEvent::user_prompt) payload["prompt"] = event.text;
  if (event.kind == HookEvent::stop) payload["last_assistant_message"] = event.said_before + event.text;
  // Replaces what was set so far, so a turn that was cut off goes without its answer.
  if (event.is_cut_off) payload = {{"hook_event_name", "Interrupt"}};
  if (!event.tool.empty()) payload = tool_payload(agent, event.tool, std::move(event.input), event.call);
  // Laid over the tool's members, so the result wins where both have the same name.
  for (auto& [name, value] : event.result) payload[name] = std::move(value);
  if (event.has_failed) payload["hook_event_name"] = "PostToolUseFailure";
  return payload;
}

bool is_for_server(const JudgedEvent& judged, std::string_view server_name, bool needs_marker) {
  // No choice of a server counts as the empty name, a chosen one goes by its own, and any other
  // state lets nothing through. With an empty `server_name`, work in a checkout that has chosen a
  // named server therefore stays out.
  const auto* chosen = judged.server ? std::get_if<ChosenServer>(&*judged.server) : nullptr;
  if (judged.server && !chosen) return false;
  return (chosen ? std::string_view(chosen->name) : "") == server_name &&
         judged.record.disposition != Disposition::drop && (judged.marker || !needs_marker);
}

ImportedSession import_session(const transcripts::LocalSession& session, const ImportOptions& options) {
  return SessionImport(session, options).run();
}

}  // namespace orvane::cli
