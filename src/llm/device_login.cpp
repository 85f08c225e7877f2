/*
 * Signs a user in with a device code: finds a provider's endpoints, asks for a code, has it shown,
 * then questions the token endpoint until there is a verdict. log_in_by_device hands poll a
 * callback that sends the same TokenRequest in each round and lets token_in sort the reply into a
 * token, nothing yet, or an exception. The interval is the state they share: poll owns it and
 * token_in lengthens it through a reference. poll itself knows nothing of the protocol, so other
 * ways of signing in can use it too.
 */
#include "llm/device_login.h"

#include <algorithm>
#include <fmt/format.h>
#include <thread>

#include "llm/token_request.h"

namespace orvane::llm {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;
using std::chrono::milliseconds;
using std::chrono::seconds;

// These two stand in for an interval or expires_in that the service leaves out.
constexpr std::uint64_t usual_interval_s = 5;
constexpr std::uint64_t usual_lifetime_s = 600;

struct Discovery {
  std::string device_authorization_endpoint;
  std::string token_endpoint;

  static const record::Table& table() {
    using D = Discovery;
    static const auto table = record::Table::of<D>(
        "OidcDiscovery",
        {
            record::required<&D::device_authorization_endpoint>("device_authorization_endpoint"),
            record::required<&D::token_endpoint>("token_endpoint"),
        });
    return table;
  }
};

struct CodeAnswer {
  std::string device_code;
  std::string user_code;
  std::string verification_uri;
  std::optional<std::string> verification_uri_complete;
  std::optional<std::uint64_t> expires_in;
  std::optional<std::uint64_t> interval;

  static const record::Table& table() {
    using C = CodeAnswer;
    static const auto table = record::Table::of<C>(
        "DeviceAuthorizationResponse",
        {
            record::required<&C::device_code>("device_code").holds_secrets(),
            record::required<&C::user_code>("user_code").holds_secrets(),
            record::required<&C::verification_uri>("verification_uri"),
            record::optional<&C::verification_uri_complete>("verification_uri_complete"),
            record::optional<&C::expires_in>("expires_in"),
            record::optional<&C::interval>("interval"),
        });
    return table;
  }
};

// Nothing while the user has not decided.
std::optional<json::Value> token_in(const http::Client::Response& answer,
                                    const TokenRequest& question, std::string_view name,
                                    seconds& interval) {
  const json::Value value = json::parse_or_null(answer.body);
  // GitHub refuses with the status of a success.
  const std::string_view error = json::text_of(value, "error");
  // A token wins over an error beside it. An answer with neither passes as well, and fails when
  // log_in_by_device reads it as a TokenAnswer.
  if (answer.is_success() && (error.empty() || json::find(value, "access_token")))
    return json_of(answer);
  if (error == "authorization_pending") return std::nullopt;
  if (error == "slow_down") {
    // This outlasts the round, as interval refers to poll's own copy: 8s becomes 13s, and 18s
    // after a second slow_down.
    interval += 5s;
    return std::nullopt;
  }
  if (error == "access_denied") throw NotAuthorized(fmt::format("{} authorization denied", name));
  if (error == "expired_token")
    throw NotAuthorized(fmt::format("{} code expired before authorization", name));
  std::string reason = reason_in(answer, question);
  // A body that gives no reason, such as an HTML page, leaves the status to tell: "502 Bad
  // Gateway".
  if (reason.empty()) reason = http::status_text(answer.status);
  throw NotAuthorized(fmt::format("{} authorization failed: {}", name, reason));
}

}  // namespace

DeviceService discover_service(http::Client& http, const std::string& issuer,
                               const std::string& client_id) {
  // Checked before the first request, so that nothing is sent to an issuer that is refused.
  safe_service_url("OIDC issuer", issuer);
  std::string url = issuer;
  while (url.ends_with('/')) url.pop_back();
  url += "/.well-known/openid-configuration";
  const auto found = read_answer<Discovery>(
      ask_for_token(http, {.label = "OIDC discovery failed",
                           .hint = "The issuer is the address under which the provider has "
                                   "/.well-known/openid-configuration.",
                           .url = url}));
  // Before anybody enters a code in vain.
  safe_service_url("OIDC device_authorization_endpoint", found.device_authorization_endpoint);
  safe_service_url("OIDC token_endpoint", found.token_endpoint);
  return {.name = "oidc-device",
          .code_url = found.device_authorization_endpoint,
          .token_url = found.token_endpoint,
          .client_id = client_id,
          .scope = "openid profile offline_access",
          .margin = 3s};
}

TokenAnswer log_in_by_device(http::Client& http, const DeviceService& service,
                             const DeviceUser& user) {
  const auto code = read_answer<CodeAnswer>(ask_for_token(
      http, {.label = "device authorization request failed",
             .hint = "The service must know this client id and allow it to sign in by device code.",
             .url = service.code_url,
             .form = {{"client_id", service.client_id}, {"scope", std::string(service.scope)}}}));
  user.show(code.verification_uri_complete ? DeviceCode{*code.verification_uri_complete, ""}
                                           : DeviceCode{code.verification_uri, code.user_code});

  TokenRequest question{.label = service.name,
                        .hint = "",
                        .url = service.token_url,
                        .form = {{"grant_type", "urn:ietf:params:oauth:grant-type:device_code"},
                                 {"device_code", code.device_code},
                                 {"client_id", service.client_id}}};
  // Whichever ends first, the code's lifetime or the user's patience, ends the polling, since an
  // expired code can't bring a token any more.
  const milliseconds lifetime = at_least_a_second(code.expires_in.value_or(usual_lifetime_s));
  return read_answer<TokenAnswer>(poll(
      {.name = service.name,
       .patience = std::min(lifetime, user.patience),
       .interval = at_least_a_second(code.interval.value_or(usual_interval_s)) + service.margin},
      user, [&](milliseconds timeout, seconds& interval) {
        question.timeout = timeout;
        return token_in(ask_service(http, question), question, service.name, interval);
      }));
}

// The number comes from the service, so it is clamped before the signed chrono types see it: one
// near the 64-bit maximum would overflow on the way to milliseconds or a deadline. 0 becomes 1s,
// and the ceiling is 31,622,400s.
seconds at_least_a_second(std::uint64_t number) {
  constexpr std::uint64_t a_year = 366 * 24 * 60 * 60;
  return seconds(std::clamp<std::uint64_t>(number, 1, a_year));
}

// Takes polling by value because ask may change its interval. With a patience of zero it throws
// NotAuthorized without asking once.
json::Value poll(Polling polling, const DeviceUser& user,
                 const std::function<std::optional<json::Value>(milliseconds, seconds&)>& ask) {
  const auto end = Clock::now() + polling.patience;
  // Rounded up, so that a remainder of 0.2ms counts as 1ms and not as none.
  const auto time_left = [&] { return std::chrono::ceil<milliseconds>(end - Clock::now()); };
  while (time_left() > 0ms) {
    try {
      if (auto answer = ask(std::min<milliseconds>(time_left(), 1min), polling.interval))
        return *std::move(answer);
    } catch (const LlmError&) {
      // With time left the failure is a real one and ends the sign-in. After the deadline it is
      // put down to the timeout that we gave, and becomes the message below. A NotAuthorized from
      // ask is no LlmError and passes straight through.
      if (time_left() > 0ms) throw;
      break;  // it was cut off
    }
    // The last pause shrinks to what is left: with 2s to go and an interval of 8s it takes 2s. The
    // lower bound is for a deadline that passed during ask, which would make the pause negative.
    const milliseconds pause = std::clamp<milliseconds>(time_left(), 0ms, polling.interval);
    user.pause ? user.pause(pause) : std::this_thread::sleep_for(pause);
  }
  throw NotAuthorized(fmt::format("timed out waiting for {} authorization", polling.name));
}

}  // namespace orvane::llm
