#include "cli/hook/queue_delivery.h"

#include <fmt/format.h>

#include <algorithm>
#include <system_error>
#include <utility>

#include "auth/identity.h"
#include "base/text.h"
#include "base/url.h"
#include "cli/hook/judged_event.h"
#include "cli/server/client.h"
#include "cli/settings/config.h"
#include "cli/settings/server_profiles.h"
#include "core/account.h"
#include "core/agents/payload.h"
#include "core/hook_event.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using std::chrono::milliseconds;

// What the server takes in one request, with room for what stands around the events.
constexpr std::size_t most_in_batch = 256;
constexpr std::size_t most_bytes = 8 * 1024 * 1024;
// So many failures in a row may well be the server's fault.
constexpr std::size_t most_failures = 10;
// A server stores such a batch in a moment. One that is silent for so long does not answer at all.
constexpr milliseconds longest_request = 30s;
constexpr milliseconds longest_renewal = 10s;  // of a sign-in: its provider may be silent for hours

// Whether an event may be the reason for the status. All others are the server's own: it is not there, is
// busy, or does not let us in.
bool is_about_events(int status) {
  static const std::set<int> statuses = {400, 404, 405, 409, 413, 415, 422, 500};
  return statuses.contains(status);
}

}  // namespace

// --- Events --------------------------------------------------------------------------------------

std::string QueueDelivery::Event::query() const {
  return entry.url.substr(std::min(entry.url.find('?'), entry.url.size()));
}

std::string QueueDelivery::Event::parameter(std::string_view name) const {
  for (const auto& [key, value] : form_decode(entry.url.substr(entry.url.find('?') + 1)))
    if (key == name) return value;
  return {};
}

std::string QueueDelivery::Event::session() const {
  std::string session(payload_session_id(parse_agent_kind(parameter("agent")), json::parse(entry.body)));
  return session.empty() ? parameter("session_id") : session;
}

bool QueueDelivery::Event::is_end() const {
  return record::find<HookEvent>(parameter("event")) == HookEvent::session_end;
}

// --- One pass ------------------------------------------------------------------------------------

milliseconds QueueDelivery::time_left() const {
  return std::max<milliseconds>(std::chrono::ceil<milliseconds>(end_ - Clock::now()), 1ms);
}

DrainReport QueueDelivery::run() {
  end_ = Clock::now() + limits_.all;
  // Whoever came while we had the turn relies on us, so we look once more after giving it back.
  for (std::vector<fs::path> files = take_new_files(); !files.empty() && !is_over(); files = take_new_files()) {
    turn_ = DeliveryTurn::take(queue_, std::min(limits_.turn, time_left()));
    if (!turn_) {
      report_.busy = 1;
      break;
    }
    for (; !files.empty() && !is_over(); files = take_new_files()) send(files);
    if (takes_events_)
      spool::note_success(queue_);
    else if (trouble_)
      report_.dropped += spool::note_failure(queue_);
    if (trouble_) clean_waiting();
    turn_.reset();
  }
  report_.waiting = spool::waiting_in(queue_).events;
  if (trouble_ && report_.waiting > 0) report_.troubles.push_back(*std::move(trouble_));
  return std::move(report_);
}

void QueueDelivery::clean_waiting() const {
  const SanitizeConfig& settings = invocation_.config.sanitize;
  try {
    spool::clean(queue_, Sanitizer(settings.extra_patterns, settings.allowlist));
  } catch (const std::exception&) {
    // The next attempt does the rest. Why this one failed matters more.
  }
}

std::vector<fs::path> QueueDelivery::take_new_files() {
  std::vector<fs::path> files = spool::list(queue_);
  std::erase_if(files, [&](const fs::path& file) { return !seen_.insert(file.native()).second; });
  return files;
}

void QueueDelivery::send(const std::vector<fs::path>& files) {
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

std::optional<QueueDelivery::Event> QueueDelivery::load(const fs::path& file) {
  try {
    std::optional<spool::Entry> entry = spool::read(file);
    if (!entry) {
      remove(file, report_.dropped);
      return std::nullopt;
    }
    Destination destination{std::string(entry->server()), credential_of(*entry), entry->profile.value_or("")};
    Event event{file, *std::move(entry), std::move(destination)};
    if (record::find<HookEvent>(event.parameter("event")) == HookEvent::user_prompt)
      event.entry.url += doubt_query(event.query().substr(1), json::parse(event.entry.body), invocation_.env);
    return event;
  } catch (const std::system_error&) {
    return std::nullopt;  // perhaps it can be read another time
  }
}

Credential QueueDelivery::credential_of(const spool::Entry& entry) {
  if (entry.auth_mode == spool::AuthMode::token)
    return {Credential::Kind::named, entry.token.value_or("")};
  const std::string server(entry.server());
  const auto known = kept_.find(server);
  if (known != kept_.end()) return known->second;
  return kept_[server] =
             kept_credential(server, Sender::agent, invocation_.config, std::min(time_left(), longest_renewal));
}

// --- Sending -------------------------------------------------------------------------------------

std::string QueueDelivery::batch_body(std::span<const Event> events) {
  std::string body;
  for (const Event& event : events)
    body += fmt::format(R"({}{{"url":{},"body":{}}})", body.empty() ? '[' : ',',
                        json::write(json::Value(event.entry.url)), event.entry.body);
  return body + ']';
}

// The server has nothing to end before it has the rest of the session.
bool QueueDelivery::comes_too_early(const Event& event) const {
  return !interrupted_.empty() && event.is_end() && interrupted_.contains(event.session());
}

void QueueDelivery::send_batch(std::span<Event> events) {
  const Destination& destination = events.front().destination;
  Route& route = routes_.try_emplace(destination, Route{.leads_to = destination}).first->second;
  route.failures = 0;
  for (bool one_by_one = false; route.is_open && !is_over();) {
    const auto early =
        std::ranges::remove_if(events, [&](const Event& event) { return comes_too_early(event); });
    events = events.first(events.size() - early.size());
    if (events.empty()) return;
    if (route.failures >= most_failures) {
      route.is_open = takes_newest(route, events);
    } else if (one_by_one) {
      send_alone(route, events.front());
      events = events.subspan(1);
    } else {
      const auto reply = post(route, "/hook/batch", batch_body(events), events.size());
      // Older servers know no batches. Others refuse one because of a single event, or never end with it.
      one_by_one = reply.is_silence() || is_about_events(reply.status);
      if (!one_by_one)
        events = settle_batch(route, events, reply);
      else if (reply.is_silence())
        suspect(route, events.size());
    }
  }
}

// A server that says nothing may have met an event that it can't get over. The newest one will tell.
void QueueDelivery::suspect(Route& route, std::size_t events) {
  route.failures = most_failures;
  if (events < 2) route.is_open = false;
}

// When a server takes none of the old events, they must not block the way for others, unless it takes
// nothing at all. The newest one tells, and is taken off the events.
bool QueueDelivery::takes_newest(Route& route, std::span<Event>& events) {
  const Event& newest = events.back();
  events = events.first(events.size() - 1);
  route.failures = 0;
  if (newest.is_end()) {  // of a session whose other events may be among the old ones
    interrupted_.insert(newest.session());
    route.failures = most_failures;
    return true;
  }
  send_alone(route, newest);
  return route.failures == 0;
}

// Returns the events that are still to be sent now.
std::span<QueueDelivery::Event> QueueDelivery::settle_batch(Route& route, std::span<Event> events,
                                                            const HookClient::Answer& reply) {
  if (!reply.is_success() && reply.status != 429) return {};
  const auto answer = read_batch_answer(reply.text, events.size());
  if (!answer) {
    route.is_open = false;  // some other program, which says yes to everything
    trouble_ = trouble_with(route.leads_to, reply);
    return {};
  }
  for (std::size_t i = 0; i < events.size(); ++i) settle(route, events[i], answer->outcomes[i]);
  if (!answer->failed) return {};
  fail(route, events[*answer->failed]);
  return events.subspan(*answer->failed + 1);
}

void QueueDelivery::send_alone(Route& route, const Event& event) {
  const auto reply = post(route, "/hook" + event.query(), event.entry.body, 1);
  if (reply.is_success()) return settle(route, event, "stored");
  if (reply.status == 409) return settle(route, event, "dropped_collision");  // another agent's session
  if (route.is_open) fail(route, event);
  if (reply.is_silence()) route.failures = most_failures;
}

HookClient::Answer QueueDelivery::post(Route& route, const std::string& path, const std::string& body,
                                       std::size_t events) {
  const milliseconds most = std::max(limits_.one_event, longest_request);
  for (;;) {
    const milliseconds limit = std::min<milliseconds>({limits_.one_event * events, most, time_left()});
    turn_->extend(limit);
    HookClient::Answer answer = 
        client_.post(route.leads_to.server + path, route.leads_to.credential.token, body, limit);
    if (answer.status == 401 && renews(route)) continue;
    const auto other = other_way(route.leads_to, answer);
    if (!other) {
      is_away_ = answer.nobody_listens;
      route.is_open = answer.is_success() || answer.is_silence() || is_about_events(answer.status);
      if (!answer.is_success()) trouble_ = trouble_with(route.leads_to, answer);
      return answer;
    }
    route.leads_to = *other;
  }
}

// A provider that goes on giving out tokens which the server refuses is asked once.
bool QueueDelivery::renews(Route& route) const {
  return !std::exchange(route.was_renewed, true) &&
         renew_refused(route.leads_to.credential, std::min(time_left(), longest_renewal));
}

// Since the event was written, its server may have got a new token, or moved.
std::optional<QueueDelivery::Destination> QueueDelivery::other_way(const Destination& tried,
                                                                   const HookClient::Answer& answer) {
  if (answer.nobody_listens || answer.status == 404) return new_place(tried);
  if (answer.status != 401) return std::nullopt;
  Destination now = tried;
  now.credential = newest_credential(tried);
  const bool is_other = now.credential && now.credential.token != tried.credential.token;
  return is_other && is_same_person(tried, now.credential) ? std::optional(std::move(now)) : std::nullopt;
}

// What somebody said under a key of their own waits, when the machine has got another person's meanwhile: it would be
// filed as that one's words.
bool QueueDelivery::is_same_person(const Destination& tried, const Credential& now) {
  if (!tried.credential.token.starts_with(account::api_key_prefix)) return true;
  http::Headers headers;
  headers.add(former_key_header, tried.credential.token);
  const auto answer = client_.get(tried.server + "/identity", now.token, std::min(time_left(), longest_renewal), headers);
  const json::Value said = answer.is_success() ? json::parse_or_null(answer.text) : json::Value();
  const json::Value* is_same = json::find(said, "owns_former_key");
  return is_same && *is_same == true;
}

Credential QueueDelivery::newest_credential(const Destination& tried) const {
  const Config& config = invocation_.config;
  if (!tried.profile.empty()) {
    const ServerChoice choice = named_server(config.data_dir, tried.profile);
    const auto* server = std::get_if<ChosenServer>(&choice);
    const bool is_same = server && build_server_target(server->url, "", true).url() == tried.server;
    return is_same ? Credential{Credential::Kind::named, server->token} : Credential{};
  }
  if (configured_address(config).url() == tried.server)
    return credential_for(tried.server, Sender::agent, config, invocation_.env, longest_renewal);
  return kept_credential(tried.server, Sender::agent, config, longest_renewal);
}

// That of this machine may have another port or path now. One that this machine has a key for is somebody
// else's, whose port happens to be here.
std::optional<QueueDelivery::Destination> QueueDelivery::new_place(const Destination& tried) const {
  const Config& config = invocation_.config;
  const bool was_here = is_this_machine(tried.server);
  if (!tried.profile.empty()) {
    const ServerChoice choice = named_server(config.data_dir, tried.profile);
    const auto* server = std::get_if<ChosenServer>(&choice);
    if (!server || !was_here || !is_this_machine(server->url)) return std::nullopt;
    const ServerTarget target = build_server_target(server->url, server->token, true);
    return target.url() == tried.server
               ? std::nullopt
               : std::optional(Destination{target.url(), target.credential, tried.profile});
  }
  const std::string now = configured_address(config).url();
  const bool was_an_address = Url::parse(tried.server).has_value();
  const bool was_own = was_here && tried.credential.kind != Credential::Kind::key;
  const bool is_meant = was_an_address ? was_own && is_own_address(now, config)
                                       : config.server_url_explicit;  // somebody has put it right
  if (!is_meant || now == tried.server) return std::nullopt;
  return Destination{now, credential_for(now, Sender::agent, config, invocation_.env, longest_renewal), {}};
}

DeliveryTrouble QueueDelivery::trouble_with(const Destination& tried, const HookClient::Answer& answer) const {
  using enum DeliveryTrouble::Kind;
  const std::string server = redact_url(tried.server);
  if (answer.status == 0) return {away, server, answer.text};
  if (answer.status == 401)
    return {unauthorized, server, invocation_.localizer.text(advice_on_refused(tried.credential))};
  const bool is_other = answer.is_success() || answer.status == 404 || answer.status == 405;
  return {is_other ? other_program : refuses, server, http::status_text(answer.status)};
}

// --- What becomes of an event --------------------------------------------------------------------

void QueueDelivery::settle(Route& route, const Event& event, std::string_view outcome) {
  if (outcome.empty()) return;
  const Reception reception = reception_of(outcome);
  if (reception == Reception::again) return fail(route, event);
  remove(event.file, reception == Reception::delivered ? report_.delivered : report_.dropped);
  takes_events_ = true;
  trouble_.reset();
  for (const fs::path& file : route.failed) count_attempt(file);
  route.failed.clear();
  route.failures = 0;
}

// Only when the server takes other events afterwards, this one is to blame. Else a full disk of the server
// would cost all that wait.
void QueueDelivery::fail(Route& route, const Event& event) {
  route.failed.push_back(event.file);
  ++route.failures;
  interrupted_.insert(event.session());
}

void QueueDelivery::count_attempt(const fs::path& file) {
  try {
    if (!spool::try_again(file, invocation_.config.hook_spool.max_attempts))
      remove(file, report_.dropped);
  } catch (const std::system_error&) {
    // Not counted, then.
  }
}

void QueueDelivery::remove(const fs::path& file, std::size_t& count) {
  std::error_code ignored;  // it comes again, and the server knows it
  fs::remove(file, ignored);
  ++count;
}

}  // namespace orvane::cli
