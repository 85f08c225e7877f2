#include "mcp/http_transport.h"

#include <list>
#include <mutex>
#include <string>
#include <unordered_map>

#include "base/digest.h"
#include "base/event_stream.h"
#include "base/text.h"
#include "core/agents/payload.h"

namespace orvane::mcp {
namespace {

// Clients often leave without a word, but agents sit idle for days and then expect their session to
// be there. So sessions end by their number and not by their age: the one that was silent the
// longest goes first. 10,000 take about 5 MB.
constexpr std::size_t most_sessions = 10'000;

class SessionTable {
 public:
  std::string add(std::shared_ptr<Peer> peer) {
    std::array<std::uint8_t, 16> secret;
    digest::fill_random(secret);
    std::string id = digest::hex(secret);
    const std::lock_guard guard(lock_);
    by_use_.push_front({id, std::move(peer)});
    by_id_[id] = by_use_.begin();
    if (by_use_.size() > most_sessions) {
      by_id_.erase(by_use_.back().id);
      by_use_.pop_back();
    }
    return id;
  }

  std::shared_ptr<Peer> find(const std::string& id) {
    const std::lock_guard guard(lock_);
    const auto found = by_id_.find(id);
    if (found == by_id_.end()) return nullptr;
    by_use_.splice(by_use_.begin(), by_use_, found->second);
    return found->second->peer;
  }

  void remove(const std::string& id) {
    const std::lock_guard guard(lock_);
    const auto found = by_id_.find(id);
    if (found == by_id_.end()) return;
    by_use_.erase(found->second);
    by_id_.erase(found);
  }

 private:
  struct Session {
    std::string id;
    std::shared_ptr<Peer> peer;
  };
  std::mutex lock_;
  std::list<Session> by_use_;  // the latest first
  std::unordered_map<std::string, std::list<Session>::iterator> by_id_;
};

constexpr std::string_view session_header = "mcp-session-id";

http::Response refuse(int status, Error::Code code, const char* message) {
  return http::Response::json(*mcp::refuse({}, Error(code, message)).message, status);
}

http::Response response_to(const Reply& reply) {
  return reply.message ? http::Response::json(*reply.message, reply.http_status)
                       : http::Response{.status = 202};
}

http::Response event_stream() {
  http::Response response;
  response.headers.add("content-type", "text/event-stream");
  response.headers.add("cache-control", "no-cache");
  return response;
}

http::Response event_with(const Reply& reply) {
  if (!reply.message || reply.http_status != 200) return response_to(reply);
  http::Response response = event_stream();
  response.body = http::EventStream::event(json::write(*reply.message));
  return response;
}

// What a request's header says of the media type that it sends or takes.
bool names_type(const http::Request& request, std::string_view header, std::string_view type) {
  const auto value = request.headers.find(header);
  return value && text::ascii_lower(*value).find(type) != std::string::npos;
}

class Endpoint {
 public:
  explicit Endpoint(Server& server) : server_(server) {}

  http::Response post(const http::Request& request, Sessions sessions) {
    // A page of some other site can send a form or plain text without asking, but no JSON.
    if (!names_type(request, "content-type", "application/json"))
      return refuse(415, Error::invalid_request, "the content type must be application/json");
    json::Value message;
    try {
      message = parse_payload(request.body);
    } catch (const json::ParseError& error) {
      return refuse(400, Error::parse_error, error.what());
    }

    if (sessions == Sessions::none || speaks_for_itself(message, &request)) {
      Peer stranger;
      return response_to(server_.receive(message, stranger, request.gone, &request));
    }
    if (json::text_of(message, "method") == "initialize") {
      const auto peer = std::make_shared<Peer>();
      http::Response response = event_with(server_.receive(message, *peer, request.gone, &request));
      response.headers.add(session_header, sessions_.add(peer));
      return response;
    }
    return in_session(request, [&](Peer& peer) {
      return event_with(server_.receive(message, peer, request.gone, &request));
    });
  }

  // For what a server says unasked. This one has nothing to say, but clients like to have the line
  // open.
  http::Response listen(const http::Request& request) {
    if (!names_type(request, "accept", "text/event-stream"))
      return refuse(406, Error::invalid_request, "this answers with text/event-stream only");
    return in_session(request, [](Peer&) {
      http::Response response = event_stream();
      response.events = std::make_shared<http::EventStream>();
      return response;
    });
  }

  http::Response end_session(const http::Request& request) {
    return in_session(request, [&](Peer&) {
      sessions_.remove(std::string(*request.headers.find(session_header)));
      return http::Response{.status = 204};
    });
  }

 private:
  http::Response in_session(const http::Request& request,
                            const std::function<http::Response(Peer&)>& answer) {
    const auto id = request.headers.find(session_header);
    if (!id) return refuse(400, Error::invalid_request, "the header Mcp-Session-Id is missing");
    const std::shared_ptr<Peer> peer = sessions_.find(std::string(*id));
    // By the protocol, this tells the client to begin anew.
    return peer ? answer(*peer) : refuse(404, Error::invalid_request, "session not found");
  }

  Server& server_;
  SessionTable sessions_;
};

}  // namespace

http::Router http_routes(Server& server, Sessions sessions) {
  const auto endpoint = std::make_shared<Endpoint>(server);
  http::Router router;
  router.post("/mcp/*",
              [=](const http::Request& request) { return endpoint->post(request, sessions); });
  if (sessions == Sessions::kept) {
    router.get("/mcp/*", [=](const http::Request& request) { return endpoint->listen(request); });
    router.add("DELETE", "/mcp/*",
               [=](const http::Request& request) { return endpoint->end_session(request); });
  }
  return router;
}

}  // namespace orvane::mcp
