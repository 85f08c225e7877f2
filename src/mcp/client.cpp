#include "mcp/client.h"

#include <fmt/format.h>

#include "base/event_stream.h"
#include "core/own_server.h"
#include "mcp/error.h"
#include "mcp/server.h"

namespace orvane::mcp {
namespace {

using namespace std::chrono_literals;

constexpr std::string_view session_header = "mcp-session-id";
constexpr std::string_view version_header = "mcp-protocol-version";

// The answer to a call may take minutes.
constexpr auto longest_connecting = 3s;
constexpr auto longest_introduction = 30s;
constexpr auto longest_leave_taking = 1s;

json::Value parsed(std::string_view text) {
  try {
    return json::parse(text);
  } catch (const json::ParseError&) {
    return nullptr;
  }
}

Error error_of(const json::Value& failure) {
  const json::Value* code = json::find(failure, "code");
  const json::Value* data = json::find(failure, "data");
  return Error(
      code && code->is_int64() ? static_cast<Error::Code>(code->get_int64()) : Error::internal,
      std::string(json::text_of(failure, "message")), data ? *data : json::Value());
}

}  // namespace

Client::Client(Url url, http::Headers headers, Update update, Renewal renew)
    : url_(std::move(url)),
      headers_(std::move(headers)),
      update_(std::move(update)),
      renew_(std::move(renew)) {}

Client::~Client() {
  if (!session_->contains(session_header)) return;
  try {
    send({.method = "DELETE", .timeout = longest_leave_taking}, *session_);
  } catch (const http::ClientError&) {
    // The server forgets a silent client by itself.
  }
}

// --- Sessions ------------------------------------------------------------------------------------

json::Object Client::initialize(const json::Value& introduction) {
  const std::lock_guard guard(lock_);
  introduction_ = introduction;
  return begin_session({});
}

json::Object Client::begin_session(const std::stop_token& stop) {
  const json::Value message = {
      {"jsonrpc", "2.0"}, {"id", ++last_id_}, {"method", "initialize"}, {"params", introduction_}};
  const http::Client::Response response = send({.method = "POST",
                                                .body = json::write(message),
                                                .timeout = longest_introduction,
                                                .stop = stop},
                                               {});
  json::Object result = result_in(response);
  http::Headers session;
  session.add(version_header, json::text_of(result, "protocolVersion"));
  if (const auto id = response.headers.find(session_header)) {
    session.add(session_header, *id);
    post({{"jsonrpc", "2.0"}, {"method", "notifications/initialized"}}, session, stop);
  }
  session_ = std::make_shared<http::Headers>(std::move(session));
  return result;
}

Client::Session Client::session(const std::stop_token& stop, const Session& lost) {
  const std::lock_guard guard(lock_);
  if (session_ == lost) begin_session(stop);
  return session_;
}

// --- Requests ------------------------------------------------------------------------------------

json::Object Client::request(std::string_view method, const json::Value& params,
                             const std::stop_token& stop) {
  const json::Value message = {
      {"jsonrpc", "2.0"}, {"id", ++last_id_}, {"method", method}, {"params", params}};
  if (speaks_for_itself(message)) return result_in(post(message, headers_for(message), stop));

  const Session known = session(stop);
  http::Client::Response response = post(message, *known, stop);
  // A server that was started anew knows no sessions, or wants one for the first time.
  if (response.status == (known->contains(session_header) ? 404 : 400))
    response = post(message, *session(stop, known), stop);
  return result_in(response);
}

json::Array Client::list_tools() {
  json::Array tools;
  json::Object page;
  do {
    json::Object params;
    if (const json::Value* cursor = page.if_contains("nextCursor")) params["cursor"] = *cursor;
    page = request("tools/list", params);
    if (const json::Value* listed = page.if_contains("tools"); listed && listed->is_array())
      for (json::Value& tool : page["tools"].get_array()) tools.push_back(std::move(tool));
  } while (!json::text_of(page, "nextCursor").empty());
  return tools;
}

http::Client::Response Client::post(const json::Value& message, const http::Headers& session,
                                    const std::stop_token& stop) {
  return send({.method = "POST", .body = json::write(message), .stop = stop}, session);
}

http::Client::Response Client::send(http::Client::Request request, const http::Headers& session) {
  request.url = url_;
  request.headers = headers_;
  if (update_) update_(request.headers);
  request.headers.add("content-type", "application/json");
  request.headers.add("accept", "application/json, text/event-stream");
  for (const auto& [name, value] : session) request.headers.add(name, value);
  request.connect_timeout = longest_connecting;
  request.is_direct = true;
  http::Client::Response response = send_to_own_server(http_, request);
  const bool is_refused = response.status == 401 && renew_ && renew_(request.headers);
  return is_refused ? send_to_own_server(http_, std::move(request)) : response;
}

json::Object Client::result_in(const http::Client::Response& response) const {
  const bool is_stream =
      response.headers.find("content-type").value_or("").starts_with("text/event-stream");
  // Progress and the like may come before the answer.
  for (const std::string& text :
       is_stream ? http::EventStream::data_in(response.body) : std::vector{response.body}) {
    json::Value reply = parsed(text);
    if (const json::Value* failure = json::find(reply, "error"); failure && failure->is_object())
      throw error_of(*failure);
    if (const json::Value* result = json::find(reply, "result"); result && result->is_object())
      return std::move(reply.get_object()["result"].get_object());
  }
  throw UnexpectedAnswer(fmt::format("POST {}: {}", redact_url(url_.text()),
                                     response.is_success() ? "the answer is no MCP message"
                                                           : http::status_text(response.status)),
                         response.status);
}

}  // namespace orvane::mcp
