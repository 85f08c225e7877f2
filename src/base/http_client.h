// Requests to HTTP servers, as plain calls that block:
//
//   http::Client client;
//   const auto answer = client.send({.url = *Url::parse("http://127.0.0.1:49374/healthz")});
//
// Short commands start this program many times a minute, so nothing is prepared that the request at
// hand does not need: no thread, no certificates, no look-up for an address.
#pragma once

#include <chrono>
#include <cstddef>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <stdexcept>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

#include "base/http.h"
#include "base/url.h"

namespace orvane::http {

// No whole answer came. An error status is an answer.
class ClientError : public std::runtime_error {
 public:
  enum class Kind {
    could_not_connect,  // refused, unreachable, or not within `connect_timeout`
    timed_out,          // `timeout` is over
    connection_lost,    // after it stood
    stopped,            // by the stop token
    too_long,           // more than `body_limit`
    other,              // unknown host, bad certificate, no HTTP, a refusing proxy, ...
  };

  ClientError(Kind kind, const std::string& message, int status = 0, bool never_connected = false)
      : std::runtime_error(message),
        kind_(kind),
        status_(status),
        never_connected_(never_connected) {}
  Kind kind() const { return kind_; }
  // It failed before the server could hear anything of the request: an unknown host, nobody who listens,
  // no secure connection, a proxy that refuses. Whoever stopped it is told only that.
  bool never_connected() const { return never_connected_; }
  // Of an answer whose body did not come whole; 0 when there was none.
  int status() const { return status_; }

 private:
  Kind kind_;
  int status_;
  bool never_connected_;
};

// Keeps the connections of earlier requests for later ones. Any number of threads may use it at
// once.
class Client {
 public:
  struct Request {
    Url url{};
    std::string method = "GET";
    Headers headers{};
    std::string body{};

    // Without them the time is not limited. `timeout` is for all of it, connecting and body included.
    std::optional<std::chrono::milliseconds> connect_timeout{};
    std::optional<std::chrono::milliseconds> timeout{};
    // Of an answer that is kept whole: whoever answers could go on until the memory is full. The usual
    // limit has room for the largest page that anybody writes.
    std::size_t body_limit = 64 * 1024 * 1024;
    bool is_direct = false;                   // past any proxy
    // Asked before connecting, and again with the socket before the first byte is sent: in between, a port of this
    // machine can change hands. Throws to refuse.
    std::function<void(std::optional<int> socket)> check_peer{};
    std::stop_token stop{};
  };

  struct Response {
    int status = 0;
    Headers headers;
    std::string body;

    bool is_success() const { return status >= 200 && status < 300; }
  };

  // Takes a piece of the body as soon as it is there. `head` has no body yet.
  using Receive = std::function<void(const Response& head, std::string_view piece)>;

  Client();
  ~Client();

  // A redirect is an answer like others: following it could carry a token elsewhere. With
  // `receive`, the body of a successful answer goes there; that of any other is still kept whole.
  Response send(const Request& request, const Receive& receive = {});

 private:
  class Connection;
  std::unique_ptr<Connection> take_idle();

  std::mutex lock_;
  std::vector<std::unique_ptr<Connection>> idle_;  // as many as ever were in use at once
};

// By the usual variables: `https_proxy`, `all_proxy`, `no_proxy`, or in upper case. This machine
// itself never has a proxy: it would get to see the token, and its "localhost" is another.
std::optional<Url> proxy_for(const Url& url);

}  // namespace orvane::http
