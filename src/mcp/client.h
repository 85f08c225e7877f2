// A server of orvane on the network, as its clients see it:
//
//   Client server(url, headers);
//   server.initialize(introduction);
//   const json::Object status = server.request("tools/call", {{"name", "memory_status"}});
//
// A restart of the server costs only the requests that are made meanwhile.
#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <stdexcept>
#include <stop_token>
#include <string_view>

#include "base/http_client.h"
#include "base/json.h"

namespace orvane::mcp {

// What came back is no answer by the protocol.
struct UnexpectedAnswer : std::runtime_error {
  UnexpectedAnswer(const std::string& text, int http_status)
      : std::runtime_error(text), status(http_status) {}
  int status;
};

class Client {
 public:
  // `headers` go with each request; before each, `update` changes what is different by then.
  using Update = std::function<void(http::Headers& headers)>;
  // A server that refuses them (401) is asked once more where this could put others in their place.
  using Renewal = std::function<bool(http::Headers& headers)>;
  Client(Url url, http::Headers headers, Update update = {}, Renewal renew = {});
  // Takes leave of a server that remembers its clients.
  ~Client();

  // Comes first. Takes the parameters of `initialize` and returns what the server says of itself.
  json::Object initialize(const json::Value& introduction);

  // Any number of threads may ask at once. Throws the server's own Error, an UnexpectedAnswer, or
  // an http::ClientError.
  json::Object request(std::string_view method, const json::Value& params,
                       const std::stop_token& stop = {});

  // The definitions of all tools.
  json::Array list_tools();

 private:
  // What later requests say of the introduction.
  using Session = std::shared_ptr<const http::Headers>;

  json::Object begin_session(const std::stop_token& stop);
  // A new one where it is still the one that was lost.
  Session session(const std::stop_token& stop, const Session& lost = nullptr);
  http::Client::Response post(const json::Value& message, const http::Headers& session,
                              const std::stop_token& stop);
  http::Client::Response send(http::Client::Request request, const http::Headers& session);
  json::Object result_in(const http::Client::Response& response) const;

  const Url url_;
  const http::Headers headers_;
  const Update update_;
  const Renewal renew_;
  http::Client http_;
  std::atomic<std::uint64_t> last_id_ = 0;

  // Held while the server is being talked to: requests wait for a session that is on its way.
  std::mutex lock_;
  json::Value introduction_;
  Session session_ = std::make_shared<http::Headers>();
};

}  // namespace orvane::mcp
