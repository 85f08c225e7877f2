#include "llm/token_request.h"

#include <fmt/format.h>

#include "base/text.h"
#include "llm/error.h"
#include "llm/exchange.h"

namespace orvane::llm {
namespace {

using Kind = LlmError::Kind;

Url checked_url(const TokenRequest& request) {
  const auto url = Url::parse(request.url);
  if (!url)
    throw LlmError(Kind::auth, fmt::format("{}: its address is not a valid URL", request.label));
  const bool is_local = url->host == "localhost" || url->host == "::1" ||
                        (is_ip_address(url->host) && url->host.starts_with("127."));
  if (url->scheme != "https" && !(url->scheme == "http" && is_local))
    throw LlmError(Kind::auth, fmt::format("{}: {} must use https (plain http is accepted only on "
                                           "localhost, 127.0.0.1 or ::1)",
                                           request.label, redact_url(request.url)));
  return *url;
}

// Why the service refuses, in its own words. The rest of its answer is nobody's business: a proxy
// may repeat the tokens in it.
std::string reason_in(const std::string& body, const TokenRequest& request) {
  const json::Value answer = json::parse_or_null(body);
  const json::Value* error = json::find(answer, "error");
  std::string reason;
  if (error && error->is_string()) {
    reason = std::string(error->get_string());
    const std::string_view description = json::text_of(answer, "error_description");
    if (!description.empty()) reason += fmt::format(": {}", description);
  } else {
    reason = json::text_of(error ? *error : answer, "message");
  }
  for (const auto& [name, value] : request.form)
    if (value.size() >= 8) reason = text::replace_all(std::move(reason), value, "[...]");
  return reason.empty() ? "no reason given" : excerpt(reason, 500);
}

}  // namespace

http::Client::Response ask_for_token(http::Client& http, const TokenRequest& request) {
  http::Client::Request sent{.url = checked_url(request),
                             .headers = request.headers,
                             .timeout = request.timeout,
                             .stop = request.stop};
  sent.headers.set("accept", "application/json");
  if (!sent.headers.contains("user-agent"))
    sent.headers.set("user-agent", "orvane/" ORVANE_VERSION);
  if (!request.form.empty()) {
    sent.method = "POST";
    sent.headers.set("content-type", "application/x-www-form-urlencoded");
    sent.body = form_encode(request.form);
  }
  const http::Client::Response answer = send(http, std::move(sent));
  if (answer.is_success()) return answer;
  const LlmError refused = refusal(answer, "");
  const std::string reason = reason_in(answer.body, request);
  if (refused.failure_class() == FailureClass::transient)
    throw LlmError(Kind::provider, fmt::format("{}: {}", request.label, reason),
                   {.failure_class = FailureClass::transient,
                    .status = refused.status(),
                    .retry_after = refused.retry_after()});
  throw LlmError(Kind::auth, fmt::format("{} ({}): {}. {}", request.label,
                                         http::status_text(answer.status), reason, request.hint));
}

std::unique_lock<std::timed_mutex> lock_unless_stopped(std::timed_mutex& mutex,
                                                       const std::stop_token& stop) {
  std::unique_lock lock(mutex, std::defer_lock);
  while (!lock.try_lock_for(std::chrono::milliseconds(100)))
    if (stop.stop_requested()) throw Stopped();
  return lock;
}

}  // namespace orvane::llm
