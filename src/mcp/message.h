// JSON-RPC 2.0, the form in which the protocol's messages are written.
#pragma once

#include <functional>
#include <optional>
#include <stop_token>
#include <string_view>

#include "base/json.h"
#include "mcp/error.h"
#include "mcp/peer.h"

namespace orvane::mcp {

struct Request {
  const json::Value& message;  // the whole of it
  std::string_view method;
  const json::Value& params;  // an empty object where none were sent
  std::stop_token stop;       // fires when the peer cancels the request, or has gone
};

struct Reply {
  std::optional<json::Value> message{};  // none for a notification or a cancelled request
  int http_status = 200;
};

// Gives the result; what it throws is told to the peer.
using Answer = std::function<json::Object(const Request& request)>;

// Has a message's requests answered. `gone` fires when nobody waits for them any more.
Reply receive(const json::Value& message, Peer& peer, const std::stop_token& gone,
              const Answer& answer);

Reply refuse(const json::Value& id, const Error& error);

}  // namespace orvane::mcp
