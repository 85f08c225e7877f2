/*
 * Turns one JSON-RPC message, or a batch of them, into one Reply. A batch is worked through in
 * order, one message at a time, and its answers are collected into an array; a single message goes
 * straight to the same step. There the form is checked, notifications are dealt with, and a
 * request is registered with the peer before `answer` runs, so that a cancel that comes in
 * meanwhile can stop it. An error becomes the reply to its own message and doesn't end the batch.
 */
#include "mcp/message.h"

#include <fmt/format.h>

#include "base/error.h"
#include "base/log.h"

namespace orvane::mcp {
namespace {

constexpr log::Target log_server{"orvane_mcp::server"};

// Short messages can have long answers: without these bounds, a hundred kilobytes of them would
// fill the memory of any machine. No client is known to send more than a handful together.
constexpr std::size_t most_messages = 100;
constexpr std::size_t enough_answers =
    8 * 1024 * 1024;  // in bytes, after which nothing more is done

Reply receive_one(const json::Value& message, Peer& peer, const std::stop_token& gone,
                  const Answer& answer) {
  static const json::Value nothing = json::Object();
  const json::Value* params = json::find(message, "params");
  const json::Value* id = json::find(message, "id");
  const std::string_view method = json::text_of(message, "method");
  // We ask clients nothing, so what answers must be a mistake.
  if (json::find(message, "result") || json::find(message, "error")) return {};
  // A null id is neither a string nor a number, so it is refused here and not taken for a
  // notification. A batch within a batch ends here too, as an array has no method.
  if (method.empty() || (id && !id->is_string() && !id->is_number()))
    return refuse({}, Error(Error::invalid_request, "Invalid Request", {}, 400));
  if (!id) {
    if (method == "notifications/cancelled" && params)
      if (const json::Value* cancelled = json::find(*params, "requestId")) peer.cancel(*cancelled);
    return {};
  }

  const Peer::Call call(peer, *id, gone);
  Reply reply;
  try {
    json::Object result = answer({message, method, params ? *params : nothing, call.stop()});
    reply.message = {{"jsonrpc", "2.0"}, {"id", *id}, {"result", std::move(result)}};
  } catch (const Error& error) {
    reply = refuse(*id, error);
  } catch (const std::exception& error) {
    log_server.warn("request failed", {{"method", method}, {"error", describe(error)}});
    reply = refuse(*id, Error(Error::internal, describe(error)));
  }
  // Only a cancel by itself empties the reply, even if the answer was ready. When `gone` has fired
  // as well, the reply is returned.
  const bool was_cancelled = call.stop().stop_requested() && !gone.stop_requested();
  return was_cancelled ? Reply{} : reply;
}

}  // namespace

Reply receive(const json::Value& message, Peer& peer, const std::stop_token& gone,
              const Answer& answer) {
  const json::Array* batch = message.if_array();
  if (!batch || batch->empty()) return receive_one(message, peer, gone, answer);
  if (batch->size() > most_messages) {
    return refuse({},
                  Error(Error::invalid_request,
                        fmt::format("a batch has at most {} messages", most_messages), {}, 400));
  }

  json::Array replies;
  std::size_t size = 0;
  for (const json::Value& one : *batch) {
    const json::Value* id = json::find(one, "id");
    // Only requests are held back: a notification has no id and still gets through. The size is
    // checked beforehand, so the last answer may go past the bound.
    Reply reply =
        id && size >= enough_answers
            ? refuse(*id, Error(Error::invalid_request,
                                "not done: the answers to this batch are too long already"))
            : receive_one(one, peer, gone, answer);
    if (!reply.message) continue;
    size += json::write(*reply.message).size();
    replies.push_back(std::move(*reply.message));
  }
  // Refusals within a batch leave its HTTP status at 200.
  return replies.empty() ? Reply{} : Reply{json::Value(std::move(replies))};
}

Reply refuse(const json::Value& id, const Error& error) {
  json::Object failure = {{"code", static_cast<int>(error.code())}, {"message", error.what()}};
  if (!error.data().is_null()) failure["data"] = error.data();
  return {json::Object{{"jsonrpc", "2.0"}, {"id", id}, {"error", std::move(failure)}},
          error.http_status()};
}

}  // namespace orvane::mcp
