// How commands talk to a running server:
//
//   ServerClient server(build_server_target(url, token, configured), localizer);
//   const auto status = server.get_json<Status>("/admin/status");
//   server.request("POST", "/workstream/runs/" + id + "/cancel");
//
// What comes back is a declared record; whatever goes wrong is an exception that says it to people.
#pragma once

#include <chrono>
#include <exception>
#include <filesystem>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>

#include "base/http_client.h"
#include "base/json.h"
#include "base/record.h"
#include "base/url.h"
#include "cli/line/invocation.h"
#include "cli/server/credentials.h"
#include "core/i18n.h"

namespace orvane::cli {

// --- The server ----------------------------------------------------------------------------------

struct ServerTarget {
  std::string origin;       // as configured, perhaps with user name and password
  std::string base_path;    // "/memory", or empty
  Credential credential{};
  bool configured = false;  // the user chose it; otherwise it is the usual one of this machine
  // The data directory that was asked for, where no server runs on it: whoever answers at the address works on
  // another one, and is sent nothing.
  std::filesystem::path unserved{};

  std::string url() const { return origin + base_path; }
};

// An empty URL is that of a server on this machine. A path in the URL counts more than `base_path`.
ServerTarget build_server_target(std::string_view url, std::string_view token, bool configured,
                                 std::string_view base_path = {});

// The one that the configuration names; else that of its data directory, where it listens now. Without a
// credential.
ServerTarget configured_address(const Config& config);
// The same for commands: with the credential of whoever types them, and nothing is sent past a data directory
// that they have named. A login that has ended is renewed within `patience`.
ServerTarget configured_server(const Invocation& invocation,
                               std::chrono::milliseconds patience = std::chrono::seconds(30));
// The one that the checkout around the working directory has chosen, else the configured one.
// Throws when the choice can't be followed: another server must not get what was meant for it.
// `directory` takes the place of the working directory.
ServerTarget server_for_checkout(const Invocation& invocation,
                                 std::optional<std::filesystem::path> directory = {},
                                 std::chrono::milliseconds patience = std::chrono::seconds(30));

// Throws what a request to a data directory without a server ends with.
void refuse_unserved(const ServerTarget& target, const Localizer& localizer);

// For people, and how stored entries name the server: "https://example.org/memory".
std::string display_server_url(const ServerTarget& target);

// --- Requests ------------------------------------------------------------------------------------

// The server refused: its status is no success.
struct ServerResponseError : std::runtime_error {
  ServerResponseError(const std::string& text, const http::Client::Response& response)
      : std::runtime_error(text), status(response.status), body(response.body) {}

  int status;
  std::string body;
};

// One for each command, so that its requests share a connection.
class ServerClient {
 public:
  // `timeout` is for each request as a whole. Without one it is half a minute for those that only
  // read, and five minutes for others.
  ServerClient(ServerTarget target, Localizer localizer,
               std::optional<std::chrono::milliseconds> timeout = {})
      : target_(std::move(target)), localizer_(localizer), timeout_(timeout) {}

  const ServerTarget& target() const { return target_; }
  // No request takes longer than until then, however many there are.
  void end_at(std::chrono::steady_clock::time_point end) { end_ = end; }

  // The answer is a success; any other is thrown as a ServerResponseError. With `receive` its body goes there.
  http::Client::Response request(std::string_view method, std::string_view route,
                                 const QueryPairs& pairs = {},
                                 const std::optional<json::Value>& body = {},
                                 const http::Client::Receive& receive = {});

  template <class Answer>
  Answer get_json(std::string_view route, const QueryPairs& pairs = {}) {
    return exchange<Answer>("GET", route, pairs, {});
  }
  template <class Answer, class Body>
  Answer post_json(std::string_view route, const Body& body) {
    return exchange<Answer>("POST", route, {}, record::to_json(body));
  }
  template <class Answer, class Body>
  Answer patch_json(std::string_view route, const Body& body) {
    return exchange<Answer>("PATCH", route, {}, record::to_json(body));
  }

  // --- GET /healthz: each throws unless its wish is met ---

  // Something answers, whatever it says.
  void check_answers();
  // It answers with success.
  void check_health();
  // It answers as orvane does.
  void check_health_document();

 private:
  template <class Answer>
  Answer exchange(std::string_view method, std::string_view route, const QueryPairs& pairs,
                  const std::optional<json::Value>& body) {
    Answer answer{};
    exchange(method, route, pairs, body, record::type_of<Answer>(), &answer);
    return answer;
  }
  void exchange(std::string_view method, std::string_view route, const QueryPairs& pairs,
                const std::optional<json::Value>& body, const record::Type& type, void* answer);

  Url url_of(std::string_view route, const QueryPairs& pairs = {}) const;
  http::Client::Response send(std::string_view method, const Url& url,
                              const std::optional<json::Value>& body = {},
                              const http::Client::Receive& receive = {});
  // Once more with a renewed sign-in, where the first one is refused.
  http::Client::Response send_as_known(std::string_view method, const Url& url,
                                       const std::optional<json::Value>& body,
                                       const http::Client::Receive& receive);

  ServerTarget target_;
  const Localizer localizer_;
  const std::optional<std::chrono::milliseconds> timeout_;
  std::optional<std::chrono::steady_clock::time_point> end_{};
  http::Client http_;
};

// What most commands ask: the server of the checkout. `directory` as above.
ServerClient client_for_checkout(const Invocation& invocation, std::optional<std::chrono::milliseconds> timeout = {},
                                 const std::optional<std::filesystem::path>& directory = {});
// For what concerns a server as a whole, such as its people and its room on the disk: the configured one.
// Where the two are not the same, both say on standard error which one is asked. Somebody may look at one memory
// and then delete from the other.
ServerClient client_for_installation(const Invocation& invocation,
                                     std::optional<std::chrono::milliseconds> timeout = {});

// --- What went wrong? ----------------------------------------------------------------------------
// Each looks at the error and all its causes.

// The server answered, with a refusal.
bool server_rejected(const std::exception& error);
// Nobody took the connection, or it ended before the answer did.
bool server_unreachable(const std::exception& error);
// No whole answer came, for whatever reason.
bool server_transport_failed(const std::exception& error);

// 404 from a server that is too old to know the route...
bool is_unknown_route(const std::exception& error);
// ...and from the route itself: there is no such page, session, ...
bool is_json_not_found(const std::exception& error);
// The same, or there is no such route.
bool is_not_found(const std::exception& error);
// The server wants a token, or another one.
bool is_unauthorized(const std::exception& error);
// Only others may ask that.
bool is_forbidden(const std::exception& error);
// The server has heard nothing of the project yet.
bool is_unknown_project(const std::exception& error);
// Several projects fit the name.
bool is_ambiguous_scope(const std::exception& error);

}  // namespace orvane::cli
