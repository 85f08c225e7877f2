/*
 * Sends the requests of hooks over HTTP and makes sense of the replies. get and post both end in
 * send, which adds the common headers and limits and turns a failed exchange into an Answer with
 * status 0. read_batch_answer brings the different forms of a batch reply to one outcome per
 * event, and reception_of sorts such an outcome into done, hopeless or to be repeated.
 */
#include "cli/hook/delivery.h"

#include <algorithm>

#include "base/record.h"
#include "core/own_server.h"
#include "hooks/query.h"

namespace orvane::cli {
namespace {

struct EventResult {
  std::size_t index = 0;
  std::string outcome;

  static const record::Table& table() {
    static const auto table = record::Table::of<EventResult>("EventResult", {
        record::required<&EventResult::index>("index"),
        record::required<&EventResult::outcome>("outcome"),
    });
    return table;
  }
};

// Older servers only say which events they have, or how many.
struct BatchReply {
  // Absent is not the same as empty: the older members are looked at only when there are no
  // results at all.
  std::optional<std::vector<EventResult>> results;
  std::optional<std::vector<std::size_t>> accepted_indices;
  std::size_t accepted = 0;
  std::optional<std::size_t> failed_index;

  static const record::Table& table() {
    using R = BatchReply;
    static const auto table = record::Table::of<R>("BatchReply", {
        record::optional<&R::results>("results"),
        record::optional<&R::accepted_indices>("accepted_indices"),
        record::defaulted<&R::accepted>("accepted"),
        record::optional<&R::failed_index>("failed_index"),
    });
    return table;
  }
};

}  // namespace

using std::chrono::milliseconds;
using std::chrono::seconds;

HookClient::Answer HookClient::get(std::string_view url, std::string_view token, milliseconds timeout,
                                   http::Headers headers) {
  return send({.headers = std::move(headers), .timeout = timeout}, url, token);
}

HookClient::Answer HookClient::post(std::string_view url, std::string_view token, std::string body,
                                    milliseconds timeout) {
  http::Client::Request request{.method = "POST", .body = std::move(body), .timeout = timeout};
  request.headers.add("Content-Type", "application/json");
  return send(std::move(request), url, token);
}

HookClient::Answer HookClient::send(http::Client::Request request, std::string_view url,
                                    std::string_view token) {
  const auto parsed = Url::parse(url);
  // Counts as nobody listening and not as silence: no request has left, so no server can have
  // taken it.
  if (!parsed) return {.text = "the server URL is not valid", .nobody_listens = true};
  request.url = *parsed;
  request.headers.add("x-orvane-client", "hook");
  if (!token.empty()) request.headers.add("Authorization", "Bearer " + std::string(token));
  request.connect_timeout = seconds(2);
  request.body_limit = 1024 * 1024;  // no server of ours has so much to say
  // The events of a whole day pass here: no proxy gets to see them.
  request.is_direct = true;
  try {
    http::Client::Response response = send_to_own_server(http_, std::move(request));
    return {.status = response.status, .text = std::move(response.body), .headers = std::move(response.headers)};
  } catch (const http::ClientError& error) {
    // Once there was a connection, the server may have got the request although no answer came;
    // is_silence() is then true.
    return {.text = error.what(), .nobody_listens = error.never_connected()};
  }
}

std::optional<BatchAnswer> read_batch_answer(std::string_view text, std::size_t events) {
  BatchReply reply;
  try {
    reply = record::from_json<BatchReply>(json::parse(text));
  } catch (const json::ParseError&) {
    return std::nullopt;
  } catch (const record::Error&) {
    return std::nullopt;
  }
  // Brings the older forms to the newest. Of 3 events with accepted 2, the indices 0 and 1 become
  // "stored" and failed_index becomes 2; with accepted 3 all are stored and none has failed.
  if (!reply.results) {
    reply.results.emplace();
    if (!reply.accepted_indices) {
      reply.accepted_indices.emplace();
      for (std::size_t i = 0; i < std::min(reply.accepted, events); ++i)
        reply.accepted_indices->push_back(i);
      if (reply.accepted < events) reply.failed_index = reply.accepted;
    }
    for (const std::size_t index : *reply.accepted_indices)
      reply.results->push_back({index, "stored"});
  }
  // Each event starts with an empty outcome, which reception_of reads as again. So an event that
  // the reply passes over isn't taken for delivered.
  BatchAnswer answer{std::vector<std::string>(events), reply.failed_index};
  if (reply.failed_index && *reply.failed_index >= events) return std::nullopt;
  for (EventResult& result : *reply.results) {
    // One index outside the batch spoils the whole answer; it also must not reach the vector
    // below.
    if (result.index >= events) return std::nullopt;
    answer.outcomes[result.index] = std::move(result.outcome);
  }
  return answer;
}

Reception reception_of(std::string_view outcome) {
  constexpr std::string_view delivered[] = {"stored", "resumed", "replayed", "ignored_end"};
  if (std::ranges::count(delivered, outcome) > 0) return Reception::delivered;
  // An empty or unknown outcome means again, so no event is given up because of a word that isn't
  // understood here.
  return outcome.starts_with("dropped_") ? Reception::refused : Reception::again;
}

seconds minutes_or(const ProcessEnv& env, std::string_view variable, seconds usual) {
  const auto text = env.text(variable);
  const auto minutes = text ? hooks::read_number<std::uint64_t>(*text) : std::nullopt;
  if (!minutes || *minutes == 0) return usual;
  // The cap comes before the conversion: 90 gives 60 minutes, and a huge number can't overflow the
  // seconds.
  return std::chrono::minutes(std::min<std::uint64_t>(*minutes, 60));
}

}  // namespace orvane::cli
