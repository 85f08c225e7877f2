#include "mcp/message.h"

#include "base/error.h"
#include "base/log.h"

namespace orvane::mcp {
namespace {

constexpr log::Target log_server{"orvane_mcp::server"};

}  // namespace

Reply receive(const json::Value& message, Peer& peer, const std::stop_token& gone,
              const Answer& answer) {
  if (const json::Array* batch = message.if_array(); batch && !batch->empty()) {
    json::Array replies;
    for (const json::Value& one : *batch)
      if (Reply reply = receive(one, peer, gone, answer); reply.message)
        replies.push_back(std::move(*reply.message));
    return replies.empty() ? Reply{} : Reply{json::Value(std::move(replies))};
  }

  static const json::Value nothing = json::Object();
  const json::Value* params = json::find(message, "params");
  const json::Value* id = json::find(message, "id");
  const std::string_view method = json::text_of(message, "method");
  // We ask clients nothing, so what answers must be a mistake.
  if (json::find(message, "result") || json::find(message, "error")) return {};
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
  const bool was_cancelled = call.stop().stop_requested() && !gone.stop_requested();
  return was_cancelled ? Reply{} : reply;
}

Reply refuse(const json::Value& id, const Error& error) {
  json::Object failure = {{"code", static_cast<int>(error.code())}, {"message", error.what()}};
  if (!error.data().is_null()) failure["data"] = error.data();
  return {json::Object{{"jsonrpc", "2.0"}, {"id", id}, {"error", std::move(failure)}},
          error.http_status()};
}

}  // namespace orvane::mcp
