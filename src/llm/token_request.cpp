/*
 * Sends questions to token services and turns their refusals into LlmErrors. ask_for_token goes
 * through ask_service, which checks the address before anything is sent, and hands every answer
 * that is no success to refuse_token. That one throws in any case, with a reason from which the
 * longer form values have been masked. Callers that have to read refusals themselves use
 * ask_service and reason_in instead.
 */
#include "llm/token_request.h"

#include <fmt/format.h>

#include "base/text.h"
#include "llm/error.h"
#include "llm/exchange.h"

namespace orvane::llm {
namespace {

using Kind = LlmError::Kind;

std::string body_of(const TokenRequest& request) {
  if (!request.as_json) return form_encode(request.form);
  // An object has one member per name, so the last value of a repeated name wins.
  json::Object fields;
  for (const auto& [name, value] : request.form) fields[name] = value;
  return json::write(fields);
}

}  // namespace

Url safe_service_url(std::string_view label, const std::string& text) {
  const auto url = Url::parse(text);
  if (!url) throw LlmError(Kind::auth, fmt::format("{}: its address is not a valid URL", label));
  // The host has to be an IP address as well as begin with "127.", since a domain name can begin
  // that way too.
  const bool is_local = url->host == "localhost" || url->host == "::1" ||
                        (is_ip_address(url->host) && url->host.starts_with("127."));
  if (url->scheme != "https" && !(url->scheme == "http" && is_local))
    throw LlmError(Kind::auth, fmt::format("{}: {} must use https (plain http is accepted only on "
                                           "localhost, 127.0.0.1 or ::1)",
                                           label, redact_url(text)));
  return *url;
}

// The rest of its answer is nobody's business: a proxy may repeat the tokens in it.
std::string reason_in(const http::Client::Response& response, const TokenRequest& request) {
  const json::Value answer = json::parse_or_null(response.body);
  const json::Value* error = json::find(answer, "error");
  std::string reason;
  // {"error": "invalid_grant", "error_description": "expired"} gives "invalid_grant: expired".
  // {"error": {"message": "m"}} gives "m", and without "error" the "message" of the answer itself
  // is taken.
  if (error && error->is_string()) {
    reason = std::string(error->get_string());
    const std::string_view description = json::text_of(answer, "error_description");
    if (!description.empty()) reason += fmt::format(": {}", description);
  } else {
    reason = json::text_of(error ? *error : answer, "message");
  }
  // Masked before the text is cut to size: a value that the cut went through would no longer match
  // and its beginning would stay.
  for (const auto& [name, value] : request.form)
    if (value.size() >= 8) reason = text::replace_all(std::move(reason), value, "[...]");
  return excerpt(reason, 500);
}

http::Client::Response ask_service(http::Client& http, const TokenRequest& request) {
  http::Client::Request sent{.url = safe_service_url(request.label, request.url),
                             .headers = request.headers,
                             .timeout = request.timeout,
                             .stop = request.stop};
  sent.headers.set("accept", "application/json");
  // A caller's own user agent is kept, whereas "accept" is set whatever the caller gave.
  if (!sent.headers.contains("user-agent"))
    sent.headers.set("user-agent", "orvane/" ORVANE_VERSION);
  // Without fields, method and body keep the defaults of the HTTP client.
  if (!request.form.empty()) {
    sent.method = "POST";
    sent.headers.set("content-type",
                     request.as_json ? "application/json" : "application/x-www-form-urlencoded");
    sent.body = body_of(request);
  }
  return send(http, std::move(sent));
}

void refuse_token(const http::Client::Response& answer, const TokenRequest& request) {
  const LlmError refused = refusal(answer, "");
  std::string reason = reason_in(answer, request);
  if (reason.empty()) reason = "no reason given";
  // A transient failure keeps its status and retry_after, so that callers can try again later. The
  // hint is left out there, since it is meant for refusals that last.
  if (refused.failure_class() == FailureClass::transient)
    throw LlmError(Kind::provider, fmt::format("{}: {}", request.label, reason),
                   {.failure_class = FailureClass::transient,
                    .status = refused.status(),
                    .retry_after = refused.retry_after()});
  throw LlmError(Kind::auth, fmt::format("{} ({}): {}. {}", request.label,
                                         http::status_text(answer.status), reason, request.hint));
}

http::Client::Response ask_for_token(http::Client& http, const TokenRequest& request) {
  http::Client::Response answer = ask_service(http, request);
  if (!answer.is_success()) refuse_token(answer, request);
  return answer;
}

std::unique_lock<std::timed_mutex> lock_unless_stopped(std::timed_mutex& mutex,
                                                       const std::stop_token& stop) {
  std::unique_lock lock(mutex, std::defer_lock);
  // A timed_mutex can't wait for a stop token, so the wait is cut into pieces of 100 ms with a
  // look at the token after each. A mutex that is free is taken even if a stop was requested
  // before.
  while (!lock.try_lock_for(std::chrono::milliseconds(100)))
    if (stop.stop_requested()) throw Stopped();
  return lock;
}

}  // namespace orvane::llm
