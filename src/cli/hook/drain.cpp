#include "cli/hook/drain.h"

#include <fmt/format.h>

#include <algorithm>
#include <compare>
#include <ctime>
#include <fstream>
#include <map>
#include <set>
#include <span>
#include <system_error>
#include <thread>
#include <vector>

#include "base/child_process.h"
#include "base/error.h"
#include "base/file_lock.h"
#include "base/files.h"
#include "base/url.h"
#include "cli/config.h"
#include "cli/hook/delivery.h"
#include "cli/hook/spool.h"
#include "cli/server_client.h"
#include "cli/server_profiles.h"
#include "cli/stored_login.h"
#include "core/agents/payload.h"
#include "core/hook_event.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using std::chrono::milliseconds;
using Clock = std::chrono::steady_clock;

constexpr std::string_view hook_route = "/hook";
// What the server takes in one request, with room for what stands around the events.
constexpr std::size_t most_in_batch = 256;
constexpr std::size_t most_bytes = 8 * 1024 * 1024;
// So many failures in a row may well be the server's fault.
constexpr std::size_t most_failures = 10;
constexpr fs::file_time_type::duration longest_rest = 10s;

struct Destination {
  std::string server;   // its URL
  std::string token;    // empty: none
  std::string profile;  // empty: none

  auto operator<=>(const Destination&) const = default;
};

struct Event {
  fs::path file;
  spool::Entry entry;
  Destination destination;

  std::string query() const { return entry.url.substr(std::min(entry.url.find('?'), entry.url.size())); }
  std::string parameter(std::string_view name) const {
    for (const auto& [key, value] : form_decode(entry.url.substr(entry.url.find('?') + 1)))
      if (key == name) return value;
    return {};
  }
};

std::string session_of(const Event& event) {
  std::string session(payload_session_id(json::parse(event.entry.body)));
  return session.empty() ? event.parameter("session_id") : session;
}

bool is_end(const Event& event) {
  return record::find<HookEvent>(event.parameter("event")) == HookEvent::session_end;
}

// What this drain has learned about a destination.
struct Route {
  Destination leads_to;
  bool is_open = true;
  std::vector<fs::path> failed{};  // events, since the server has last taken one
  std::size_t failures = 0;        // in a row
};

// Whether an event may be the reason for the status. All others are the server's own: it is not there, is
// busy, or does not let us in.
bool is_about_events(int status) {
  static const std::set<int> statuses = {400, 404, 405, 409, 413, 415, 422, 500};
  return statuses.contains(status);
}

std::string batch_body(std::span<const Event> events) {
  std::string body;
  for (const Event& event : events)
    body += fmt::format(R"({}{{"url":{},"body":{}}})", body.empty() ? '[' : ',',
                        json::write(json::Value(event.entry.url)), event.entry.body);
  return body + ']';
}

class Drain {
 public:
  Drain(const Invocation& invocation, milliseconds for_one_event, Clock::time_point end)
      : invocation_(invocation), for_one_event_(for_one_event), end_(end) {}

  DrainReport run();

 private:
  bool is_over() const { return Clock::now() >= end_; }
  void send(const std::vector<fs::path>& files);
  std::optional<Event> load(const fs::path& file);
  std::string token_of(const spool::Entry& entry);

  void send_batch(std::span<Event> events);
  bool takes_newest(Route& route, std::span<Event>& events);
  std::span<Event> settle_batch(Route& route, std::span<Event> events, const HookClient::Answer& reply);
  bool comes_too_early(const Event& event) const;
  void send_alone(Route& route, const Event& event);
  HookClient::Answer post(Route& route, const std::string& path, const std::string& body,
                          std::size_t events);
  std::optional<Destination> other_way(const Destination& tried, const HookClient::Answer& answer) const;

  void settle(Route& route, const Event& event, std::string_view outcome);
  void fail(Route& route, const Event& event);
  void count_attempt(const fs::path& file);
  void remove(const fs::path& file, std::size_t& count);

  const Invocation& invocation_;
  const milliseconds for_one_event_;
  const Clock::time_point end_;
  HookClient client_;
  std::optional<std::string> login_token_;
  std::map<Destination, Route> routes_;
  std::set<std::string> interrupted_;  // sessions of which not all that came before has arrived
  DrainReport report_;
};

DrainReport Drain::run() {
  const fs::path& data_dir = invocation_.config.data_dir;
  // Until nothing new has come meanwhile: whoever adds an event now relies on this drain.
  for (std::set<fs::path> seen; !is_over();) {
    std::vector<fs::path> files = spool::list(data_dir);
    std::erase_if(files, [&](const fs::path& file) { return !seen.insert(file).second; });
    if (files.empty()) break;
    send(files);
  }
  report_.waiting = spool::count(data_dir);
  return report_;
}

void Drain::send(const std::vector<fs::path>& files) {
  std::vector<Event> batch;
  std::size_t bytes = 0;
  for (const fs::path& file : files) {
    if (is_over()) return;
    std::optional<Event> event = load(file);
    if (!event) continue;
    const std::size_t size = event->entry.url.size() + event->entry.body.size();
    if (!batch.empty() && (batch.size() == most_in_batch || bytes + size > most_bytes ||
                           event->destination != batch.front().destination)) {
      send_batch(batch);
      batch.clear();
      bytes = 0;
    }
    batch.push_back(*std::move(event));
    bytes += size;
  }
  if (!batch.empty()) send_batch(batch);
}

std::optional<Event> Drain::load(const fs::path& file) {
  try {
    std::optional<spool::Entry> entry = spool::read(file);
    if (!entry) {
      remove(file, report_.dropped);
      return std::nullopt;
    }
    std::string server = entry->url.substr(0, entry->url.find('?'));
    if (server.ends_with(hook_route)) server.resize(server.size() - hook_route.size());
    Destination destination{std::move(server), token_of(*entry), entry->profile.value_or("")};
    return Event{file, *std::move(entry), std::move(destination)};
  } catch (const std::system_error&) {
    return std::nullopt;  // perhaps it can be read another time
  }
}

std::string Drain::token_of(const spool::Entry& entry) {
  if (entry.auth_mode != spool::AuthMode::login) return entry.token.value_or("");
  if (!login_token_) login_token_ = stored_login_token(invocation_.config.data_dir).value_or("");
  return *login_token_;
}

// --- Sending -------------------------------------------------------------------------------------

// The server has nothing to end before it has the rest of the session.
bool Drain::comes_too_early(const Event& event) const {
  return !interrupted_.empty() && is_end(event) && interrupted_.contains(session_of(event));
}

void Drain::send_batch(std::span<Event> events) {
  const Destination& destination = events.front().destination;
  Route& route = routes_.try_emplace(destination, Route{.leads_to = destination}).first->second;
  route.failures = 0;
  for (bool one_by_one = false; route.is_open && !is_over();) {
    const auto early =
        std::ranges::remove_if(events, [&](const Event& event) { return comes_too_early(event); });
    events = events.first(events.size() - early.size());
    if (events.empty()) return;
    if (route.failures == most_failures) {
      if (!takes_newest(route, events)) return;
    } else if (one_by_one) {
      send_alone(route, events.front());
      events = events.subspan(1);
    } else {
      const auto reply = post(route, "/hook/batch", batch_body(events), events.size());
      // Older servers know no batches. Others refuse one because of a single event.
      one_by_one = is_about_events(reply.status);
      if (!one_by_one) events = settle_batch(route, events, reply);
    }
  }
}

// When a server takes none of the old events, they must not block the way for others, unless it takes
// nothing at all. The newest one tells, and is taken off the events.
bool Drain::takes_newest(Route& route, std::span<Event>& events) {
  const Event& newest = events.back();
  if (is_end(newest)) {  // of a session whose other events may be among the old ones
    interrupted_.insert(session_of(newest));
    return true;
  }
  route.failures = 0;
  send_alone(route, newest);
  events = events.first(events.size() - 1);
  return route.failures == 0;
}

// Returns the events that are still to be sent now.
std::span<Event> Drain::settle_batch(Route& route, std::span<Event> events,
                                     const HookClient::Answer& reply) {
  if (!reply.is_success() && reply.status != 429) return {};
  const auto answer = read_batch_answer(reply.text, events.size());
  if (!answer) {
    route.is_open = false;  // some other program, which says yes to everything
    return {};
  }
  for (std::size_t i = 0; i < events.size(); ++i) settle(route, events[i], answer->outcomes[i]);
  if (!answer->failed) return {};
  fail(route, events[*answer->failed]);
  return events.subspan(*answer->failed + 1);
}

void Drain::send_alone(Route& route, const Event& event) {
  const auto reply = post(route, "/hook" + event.query(), event.entry.body, 1);
  if (reply.is_success())
    settle(route, event, "stored");
  else if (reply.status == 409)  // the session belongs to another agent
    settle(route, event, "dropped_collision");
  else if (route.is_open)
    fail(route, event);
}

HookClient::Answer Drain::post(Route& route, const std::string& path, const std::string& body,
                               std::size_t events) {
  for (;;) {
    const auto left = std::chrono::ceil<milliseconds>(end_ - Clock::now());
    HookClient::Answer answer =
        client_.post(route.leads_to.server + path, route.leads_to.token, body,
                     std::clamp<milliseconds>(for_one_event_ * events, 1ms, std::max(left, 1ms)));
    const auto other = other_way(route.leads_to, answer);
    if (!other) {
      route.is_open = answer.is_success() || is_about_events(answer.status);
      return answer;
    }
    route.leads_to = *other;
  }
}

// Since the event was written, its server may have got a new token. That of this machine may also have
// moved to another port or path.
std::optional<Destination> Drain::other_way(const Destination& tried,
                                            const HookClient::Answer& answer) const {
  const bool may_have_moved = answer.nobody_listens || answer.status == 404;
  if (!may_have_moved && answer.status != 401) return std::nullopt;
  ServerTarget target;
  if (tried.profile.empty()) {
    target = configured_server(invocation_);
  } else {
    const ServerChoice choice = named_server(invocation_.config.data_dir, tried.profile);
    const auto* server = std::get_if<ChosenServer>(&choice);
    if (!server) return std::nullopt;
    target = build_server_target(server->url, server->token, true);
  }
  Destination now{target.origin + target.base_path, target.token, tried.profile};
  const bool is_same_server = now.server == tried.server;
  const bool is_better = may_have_moved ? !is_same_server && is_this_machine(tried.server) &&
                                              is_this_machine(now.server)
                                        : is_same_server && now.token != tried.token;
  return is_better ? std::optional(std::move(now)) : std::nullopt;
}

// --- What becomes of an event --------------------------------------------------------------------

void Drain::settle(Route& route, const Event& event, std::string_view outcome) {
  if (outcome.empty()) return;
  static const std::set<std::string_view> delivered = {"stored", "resumed", "replayed", "ignored_end"};
  const bool is_delivered = delivered.contains(outcome);
  if (!is_delivered && !outcome.starts_with("dropped_")) return fail(route, event);
  remove(event.file, is_delivered ? report_.delivered : report_.dropped);
  for (const fs::path& file : route.failed) count_attempt(file);
  route.failed.clear();
  route.failures = 0;
}

// Only when the server takes other events afterwards, this one is to blame. Else a full disk of the server
// would cost all that wait.
void Drain::fail(Route& route, const Event& event) {
  route.failed.push_back(event.file);
  ++route.failures;
  interrupted_.insert(session_of(event));
}

void Drain::count_attempt(const fs::path& file) {
  try {
    if (!spool::try_again(file, invocation_.config.hook_spool.max_attempts))
      remove(file, report_.dropped);
  } catch (const std::system_error&) {
    // Not counted, then.
  }
}

void Drain::remove(const fs::path& file, std::size_t& count) {
  std::error_code ignored;  // it comes again, and the server knows it
  fs::remove(file, ignored);
  ++count;
}

std::optional<FileLock> lock_before(Clock::time_point end, const fs::path& path) {
  for (;;) {
    if (auto lock = FileLock::try_lock(path)) return lock;
    if (Clock::now() >= end) return std::nullopt;
    std::this_thread::sleep_for(25ms);
  }
}

// While no server takes anything, every drain reads the whole spool for nothing, and an agent at work
// starts one after the other. The time of this file tells until when the next one rests.
fs::path rest_path(const fs::path& spool) { return spool / ".rest"; }

void rest(const fs::path& spool) {
  std::error_code not_needed;
  const auto end = fs::last_write_time(rest_path(spool), not_needed);
  if (!not_needed) std::this_thread::sleep_for(std::min(end - fs::file_time_type::clock::now(), longest_rest));
}

void plan_rest(const fs::path& spool, const DrainReport& report) {
  std::error_code ignored;
  if (report.delivered > 0 || report.waiting == 0) {
    fs::remove(rest_path(spool), ignored);
    return;
  }
  // So that they take a twentieth of one processor.
  const std::chrono::duration<double> worked(static_cast<double>(std::clock()) / CLOCKS_PER_SEC);
  const auto length = std::chrono::duration_cast<fs::file_time_type::duration>(20 * worked);
  std::ofstream(rest_path(spool)).close();
  fs::last_write_time(rest_path(spool), fs::file_time_type::clock::now() + length, ignored);
}

}  // namespace

std::optional<DrainReport> drain(const Invocation& invocation, const DrainLimits& limits) {
  const fs::path spool = spool::directory(invocation.config.data_dir);
  if (!fs::is_directory(spool)) return DrainReport();
  std::optional<FileLock> turn;
  std::optional<FileLock> lock;
  Clock::time_point end;
  in_context("failed to acquire drain lock", [&] {
    if (limits.leaves_queue) {
      turn = FileLock::try_lock(spool / ".turn.lock");
      if (!turn) return;
      rest(spool);
    }
    end = Clock::now() + limits.all;
    lock = lock_before(std::min(end, Clock::now() + 30s), spool / ".drain.lock");
  });
  turn.reset();
  if (!lock) return std::nullopt;
  const DrainReport report = Drain(invocation, limits.one_event, end).run();
  plan_rest(spool, report);
  return report;
}

bool start_drain(const fs::path& data_dir, const std::string& token) {
  const fs::path last = spool::directory(data_dir) / ".last-drain";
  const std::string process = files::read_trimmed(last).value_or("");
  if (is_unburied(std::atoi(process.c_str()))) return false;

  constexpr std::uintmax_t longest_log = 1'048'576;
  const fs::path log = data_dir / "logs" / "hook-drain.log";
  files::create_private_directories(log.parent_path());
  std::error_code missing;
  if (const auto size = fs::file_size(log, missing); !missing && size > longest_log)
    fs::rename(log, log.string() + ".old", missing);
  const auto started = start_detached(
      {program_path(), "--data-dir", data_dir, "hook-drain"}, log,
      token.empty() ? std::vector<std::string>() : std::vector{"ORVANE_AUTH_TOKEN=" + token});
  std::ofstream(last) << started;
  return true;
}

}  // namespace orvane::cli
