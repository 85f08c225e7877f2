/*
 * Takes the agents' events over HTTP, one at a time or in batches, and hands those that are wanted
 * to the tracker. Both ways go through admit, which reads the event and then checks the drop
 * rules, the room on the server and the rate of the source, in this order. A refusal with an
 * outcome is final and is reported like a result; one without means that the client may come
 * again. A batch is admitted as a whole before any of it is stored. Requests share the count of
 * those in flight, the limiter, the memory of subagents and the counters.
 */
#include "hooks/ingest.h"

#include <fmt/format.h>

#include <algorithm>
#include <vector>

#include "base/digest.h"
#include "base/error.h"
#include "base/http_input.h"
#include "base/log.h"
#include "base/record.h"
#include "base/text.h"
#include "core/agents/payload.h"
#include "core/prompts.h"
#include "hooks/capture_check.h"
#include "hooks/payload_text.h"
#include "hooks/worked_file.h"
#include "llm/cursor.h"
#include "store/sessions/events.h"

namespace orvane::hooks {
namespace {

constexpr log::Target log_hooks{"orvane_hooks::router"};

// A longer batch is turned away whole, before any of its items is looked at.
constexpr std::size_t most_in_batch = 256;
// Each request in flight holds a thread of the server. Other callers need some too.
constexpr std::size_t most_in_flight = 256;

struct BatchItem {
  std::string url;
  json::Value body;

  static const record::Table& table() {
    static const auto table = record::Table::of<BatchItem>("HookBatchItem", {
        record::required<&BatchItem::url>("url"),
        record::defaulted<&BatchItem::body>("body"),
    });
    return table;
  }
};

struct BatchResult {
  // The place of the item in the request, not among the events that were admitted.
  std::size_t index;
  Outcome outcome;

  static const record::Table& table() {
    static const auto table = record::Table::of<BatchResult>("HookBatchResult", {
        record::required<&BatchResult::index>("index"),
        record::required<&BatchResult::outcome>("outcome"),
    });
    return table;
  }
};

struct BatchAnswer {
  std::size_t accepted = 0;  // from the first on, without a gap
  std::vector<BatchResult> results;
  std::optional<std::vector<std::size_t>> accepted_indices;  // where `accepted` does not say it
  std::optional<std::size_t> failed_index;

  static const record::Table& table() {
    using A = BatchAnswer;
    static const auto table = record::Table::of<A>("HookBatchAck", {
        record::required<&A::accepted>("accepted"),
        record::required<&A::results>("results"),
        record::optional<&A::accepted_indices>("accepted_indices").left_out(),
        record::optional<&A::failed_index>("failed_index").left_out(),
    });
    return table;
  }
};

// Expects the results sorted by index, because `accepted` grows in a single pass. Results for 0, 1
// and 3 give `accepted` 2 and the list [0, 1, 3]; for 0, 1 and 2 it is 3, and the list is left
// out.
http::Response answer(BatchAnswer answer, int status) {
  std::vector<std::size_t> indices;
  for (const BatchResult& result : answer.results) {
    if (result.index == answer.accepted) ++answer.accepted;
    indices.push_back(result.index);
  }
  // Clients read an absent list as "the first `accepted`". An empty one says that nothing was taken
  // although there was room.
  const bool says_nothing_new = indices.size() == answer.accepted;
  if (!says_nothing_new || (indices.empty() && status == 200))
    answer.accepted_indices = std::move(indices);
  return http::Response::json(record::to_json(answer), status);
}

// Gives a pointer to the counter's member, so that the caller can add to it. Outcomes without a
// case of their own, such as dropped_policy and dropped_subagent, count as dropped by policy, and
// so would a new one.
std::uint64_t IngestReport::*count_of(Outcome outcome) {
  switch (outcome) {
    case Outcome::stored: return &IngestReport::stored;
    case Outcome::replayed: return &IngestReport::replayed;
    case Outcome::resumed: return &IngestReport::resumed;
    case Outcome::ignored_end: return &IngestReport::ignored_end;
    case Outcome::dropped_unauthorized: return &IngestReport::dropped_unauthorized;
    case Outcome::dropped_collision: return &IngestReport::dropped_collision;
    case Outcome::dropped_invalid: return &IngestReport::dropped_invalid;
    default: return &IngestReport::dropped_by_policy;
  }
}

// A URL without a question mark gives an empty query. Unlike in take_one, a query that can't be
// read does not refuse anything here, so one bad item can't spoil its batch.
HookQuery query_of_url(std::string_view url) {
  const std::size_t mark = url.find('?');
  try {
    return record::from_query<HookQuery>(mark == url.npos ? "" : url.substr(mark + 1));
  } catch (const record::Error&) {
    return {};  // the payload may say enough
  }
}

// For the rate limiter, which keeps it, and for logs.
std::string source_of(const Event& event, const Caller& caller) {
  // The caller comes first, so that two users with the same session id don't share a budget.
  std::string source = fmt::format("u:{}\n", caller.actor.identity_key().value_or(""));
  if (event.session.empty()) {
    // Without a session the hash of the payload tells events apart: they share a budget only if
    // agent, directory and payload are the same.
    source += fmt::format("missing:{}:{}:{}", record::name(event.agent), event.place.directory,
                          digest::sha256_hex(json::write(event.payload)));
  } else {
    source += "s:" + event.session;
  }
  // Keeps the key short whatever the session id is: the hash takes 66 characters with its prefix.
  return source.size() <= 128 ? source : "h:" + digest::sha256_hex(source);
}

// Returns the refusal to send, or nothing once `body` is filled in.
std::optional<http::Response> read_body(const http::Request& request, json::Value& body) {
  if (auto refusal = http::refuse_other_than_json(request)) return refusal;
  try {
    body = parse_payload(request.body);
    return std::nullopt;
  } catch (const json::ParseError& error) {
    return http::refuse_json(error);
  }
}

// Codex sends agents of its own through old sessions, to write down what it learned.
bool is_of_codex_memory(const Event& event) {
  if (event.agent != AgentKind::codex) return false;
  const std::string prompt =
      text::ascii_lower(text::trim(first_text(event.payload, {"prompt", "message", "text"})));
  // Either sign is enough. The prompt was trimmed and put in lower case above, so the heading has
  // to be written in lower case here.
  return is_codex_memories_directory(event.place.directory) ||
         prompt.starts_with("## memory writing agent");
}

}  // namespace

// Holds one place in the count for as long as it lives. A request beyond the limit is counted too
// and gives its place back like the others. Whether there is room is settled once, from the number
// that the atomic increment returns, so two requests can't both take the last place. A copy would
// count down twice, hence none is allowed.
class Ingest::InFlight {
 public:
  explicit InFlight(std::atomic<std::size_t>& count)
      : count_(count), has_room_(++count <= most_in_flight) {}
  ~InFlight() { --count_; }
  InFlight(const InFlight&) = delete;
  InFlight& operator=(const InFlight&) = delete;

  bool has_room() const { return has_room_; }

 private:
  std::atomic<std::size_t>& count_;
  const bool has_room_;
};

// `events` and `indices` run in parallel: `indices[i]` is the place in the request of `events[i]`.
// Until store() runs, `answer` holds just the items that were dropped.
struct Ingest::Batch {
  std::vector<Event> events{};         // that are wanted
  std::vector<std::size_t> indices{};  // theirs
  BatchAnswer answer{};
};

Ingest::Ingest(const Services& services)
    : settings_(services.config.ingest),
      sanitizer_(services.sanitizer),
      tracker_(services),
      limiter_(services.config.hook_rate_per_sec, services.config.hook_rate_burst) {}

bool Ingest::is_on_drop_list(const Event& event) const {
  using std::ranges::any_of;
  if (any_of(settings_.drop_events, [&](const std::string& name) {
        // A name in the settings that is no known event finds nothing and so matches no event, not
        // even one of kind `other`.
        return record::find<HookEvent>(name) == event.kind;
      }))
    return true;
  // The event's tool name is filled in only around tool calls, which saves reading the payload
  // again for other events.
  const auto call = event.tool.name.empty() ? std::nullopt : read_tool_call(event.payload);
  // Compares the name in the payload and not the one in the note: a Task that starts "explorer" is
  // dropped by "Task", not by "explorer".
  return call && (any_of(settings_.drop_tool_use_id_prefixes,
                         [&](const std::string& prefix) { return call->id.starts_with(prefix); }) ||
                  std::ranges::count(settings_.drop_tool_names, call->name) > 0);
}

// Returns nothing if the event may go on. The first rule that applies gives the reason, and the
// event may come out changed, since check_capture can withhold its text.
std::optional<Ingest::Refusal> Ingest::drop(Event& event, const Caller& caller) {
  using enum Outcome;
  // Such an event says nothing else, so the rules below, like the one on a missing session, must
  // not drop it.
  if (!event.unread_answer.empty()) return std::nullopt;
  if (!check_capture(event)) return Refusal{dropped_policy, "capture policy dropped"};
  if (event.agent == AgentKind::cursor && event.session == "empty-state-draft")
    return Refusal{dropped_invalid, "cursor draft placeholder dropped"};
  if (tells_nothing(event.agent, event.kind, event.payload))
    return Refusal{dropped_policy, "event without news dropped"};
  using enum Subagents::Sender;
  // sender() remembers sessions, and it is asked only where the project drops subagents.
  if (const auto sender = event.drops_subagents ? subagents_.sender(event) : other; sender != other) {
    if (sender == subagent_with_session) tracker_.keep_out(event, caller);
    return Refusal{dropped_subagent, "subagent capture dropped"};
  }
  if (is_on_drop_list(event)) return Refusal{dropped_policy, "ingest drop list"};
  if (is_of_codex_memory(event))
    return Refusal{dropped_policy, "harness self-maintenance session dropped"};
  // Its page would be the next question, and so on without end.
  if (llm::is_cursor_question(event.place.directory))
    return Refusal{dropped_policy, "question of the memory itself dropped"};
  if (event.agent == AgentKind::claude_code && event.kind == HookEvent::user_prompt &&
      json::text_of(event.payload, "source") == "poll_event")
    return Refusal{dropped_policy, "code mode poll event dropped"};
  // The start of a session may come without an id; any other event would belong nowhere.
  if (event.session.empty() && event.kind != HookEvent::session_start)
    return Refusal{dropped_invalid, "hook payload missing session_id and event is not session-start"};
  return std::nullopt;
}

std::variant<Event, Ingest::Refusal> Ingest::admit(const HookQuery& query, json::Value payload,
                                                   const Caller& caller, const InFlight& request) {
  Event event;
  try {
    event = read_event(query, std::move(payload));
  } catch (const AliasError&) {
    counts_.add(&IngestReport::dropped_invalid);
    return Refusal{Outcome::dropped_invalid, "invalid marker aliases"};
  }
  event.is_doubtful |= caller.is_confined;  // an agent in there can report whatever it likes
  // Dropped events end here, before the limiter is asked, so they use up nobody's budget.
  if (const auto dropped = drop(event, caller)) {
    counts_.add(count_of(*dropped->outcome));
    return *dropped;
  }
  // Whoever finds the server busy keeps their budget.
  if (!request.has_room()) {
    counts_.add(&IngestReport::shed_saturated);
    log_hooks.warn("hook ingest saturated; dropping event with 429");
    // No outcome is set, which makes this a 429. `is_full` also ends a batch, while a source over
    // its rate loses just the one item.
    return Refusal{.text = "hook queue full", .is_full = true};
  }
  if (const std::string source = source_of(event, caller); !limiter_.admits(source)) {
    counts_.add(&IngestReport::shed_rate_limited);
    log_hooks.warn("hook ingest rate limit exceeded for source; dropping event with 429",
                   {{"source", source}});
    return Refusal{.text = "hook source rate limited"};
  }
  // Left until the event is sure to be taken, so that refused ones don't cost this work.
  if (settings_.index_file_paths) find_worked_file(event, sanitizer_);
  counts_.add(&IngestReport::accepted);
  return event;
}

void Ingest::count(Outcome outcome, const Event& event) {
  counts_.add(count_of(outcome));
  // A replayed event does not count its file again.
  if (outcome == Outcome::stored && event.file_count) counts_.add(event.file_count);
}

http::Response Ingest::take_one(const http::Request& request) {
  const Timer timer([&](auto time) { counts_.add_answer(time); });
  HookQuery query;
  try {
    query = record::from_query<HookQuery>(request.query);
  } catch (const record::Error& error) {
    return http::refuse_query(error);
  }
  json::Value payload;
  if (const auto refusal = read_body(request, payload)) return *refusal;
  // Taken once the body has been read and held to the end of the function, so the place stays
  // occupied while the tracker works.
  const InFlight in_flight(in_flight_);
  const Caller& caller = caller_of(request);
  const auto admitted = admit(query, std::move(payload), caller, in_flight);
  // A dropped event gets 202 like a stored one, since sending it again would change nothing. 429
  // is for those without an outcome.
  if (const auto* refusal = std::get_if<Refusal>(&admitted))
    return http::Response::text(refusal->text, refusal->outcome ? 202 : 429);
  const Event& event = std::get<Event>(admitted);
  try {
    const Outcome outcome = tracker_.process(event, caller);
    count(outcome, event);
    return http::Response::text(text_of(outcome), 202);
  } catch (const sessions::OtherAgent& error) {
    // The session is bound to another agent, which the 409 names. This is counted apart from
    // failures.
    counts_.add(&IngestReport::dropped_collision);
    return http::Response::json(
        {{"error", "agent_mismatch"}, {"bound_agent", record::name(error.agent())}}, 409);
  } catch (...) {
    // Only counts the failure; the error goes on to the caller of this function.
    counts_.add(&IngestReport::failed);
    throw;
  }
}

http::Response Ingest::take_batch(const http::Request& request) {
  json::Value body;
  if (const auto refusal = read_body(request, body)) return *refusal;
  std::vector<BatchItem> items;
  try {
    items = record::from_json<std::vector<BatchItem>>(body);
  } catch (const record::Error& error) {
    return http::refuse_body(error);
  }
  if (items.size() > most_in_batch) {
    log_hooks.warn("hook batch too large; rejecting before processing",
                   {{"items", items.size()}, {"max", most_in_batch}});
    return http::Response::json(record::to_json(BatchAnswer()), 413);
  }

  const InFlight in_flight(in_flight_);
  const Caller& caller = caller_of(request);
  Batch batch;
  for (std::size_t i = 0; i < items.size(); ++i) {
    auto admitted = admit(query_of_url(items[i].url), std::move(items[i].body), caller, in_flight);
    if (auto* event = std::get_if<Event>(&admitted)) {
      batch.events.push_back(std::move(*event));
      batch.indices.push_back(i);
      continue;
    }
    const auto& refusal = std::get<Refusal>(admitted);
    // Room is settled once for the whole request, so no event can have been admitted by now. The
    // answer lists the items dropped before this one, and the client keeps the rest.
    if (refusal.is_full) return answer(std::move(batch.answer), 429);
    // An item over the rate gets no result. Its index is missing from the answer, which tells the
    // client that it was not taken.
    if (refusal.outcome) batch.answer.results.push_back({i, *refusal.outcome});
  }
  store(batch, request);
  return answer(std::move(batch.answer), 200);
}

// `outcomes` is filled in the order of the events and tells how far the tracker got, also if it
// throws or stops early. Events without an outcome are left out of the answer.
void Ingest::store(Batch& batch, const http::Request& request) {
  BatchAnswer& done = batch.answer;
  std::vector<Outcome> outcomes;
  try {
    // Once the caller has gone, nobody learns what became of the rest: it will come again.
    tracker_.process(batch.events, caller_of(request), request.gone, outcomes);
  } catch (const std::exception& error) {
    log_hooks.warn("hook batch item failed; stopping (fail-fast)",
                   {{"error", describe(error)}, {"accepted", outcomes.size()}});
    counts_.add(&IngestReport::failed);
    // The number of outcomes is the position of the event that failed. Say item 3 of five was
    // dropped, so the events are 0, 1, 2 and 4: after two outcomes the failed index is 2, and the
    // result of item 3 is erased, as the batch counts as stopped before it.
    done.failed_index = batch.indices[outcomes.size()];
    std::erase_if(done.results, [&](const BatchResult& result) { return result.index > done.failed_index; });
  }
  for (std::size_t i = 0; i < outcomes.size(); ++i) {
    count(outcomes[i], batch.events[i]);
    done.results.push_back({batch.indices[i], outcomes[i]});
  }
  // The dropped items were entered first and the processed ones after them, while answer() needs
  // them in the order of the request.
  std::ranges::sort(done.results, {}, &BatchResult::index);
}

// The handlers keep a reference to `ingest`, which therefore has to outlive the router.
http::Router routes(Ingest& ingest) {
  http::Router router;
  router.post("/hook", [&](const http::Request& request) { return ingest.take_one(request); });
  router.post("/hook/batch",
              [&](const http::Request& request) { return ingest.take_batch(request); });
  return router;
}

}  // namespace orvane::hooks
