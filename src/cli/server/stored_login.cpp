/*
 * Gets an OIDC login by the device flow, and renews its access token when that is about to end or
 * was refused. log_in() returns a new login without storing it. current_login() reads the stored
 * one through llm::SignIns and asks the token endpoint only if lasts() says no. Both bring the
 * answer's tokens in through StoredLogin::take().
 */
#include "cli/server/stored_login.h"

#include "base/time.h"
#include "llm/sign_ins.h"
#include "llm/token_request.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using Clock = std::chrono::steady_clock;

constexpr std::uint64_t renewed_before_end_ms = 60'000;

std::uint64_t now_ms() {
  return static_cast<std::uint64_t>(now_micros() / 1000);
}
// Its end is only what this machine's clock made of it when it came.
bool lasts(const StoredLogin& login, std::string_view refused = {}) {
  // A token that the server refused is done with, whatever its end. Otherwise more than 60,000 ms
  // must be left, so that it doesn't run out on the way.
  return login.access != refused && login.expires > now_ms() + renewed_before_end_ms;
}

void renew(StoredLogin& login, std::chrono::milliseconds patience) {
  http::Client http;
  // The answer is read before take() is called, so a failed request leaves the old tokens as they
  // were.
  login.take(llm::read_answer<llm::TokenAnswer>(
      llm::ask_for_token(http, {.label = "OIDC token_endpoint",
                                .hint = "Run `orvane auth login oidc-device` again.",
                                .url = login.token_endpoint,
                                .form = {{"grant_type", "refresh_token"},
                                         {"refresh_token", login.refresh},
                                         {"client_id", login.client_id}},
                                .timeout = patience})));
}

}  // namespace

const record::Table& StoredLogin::table() {
  using L = StoredLogin;
  static const auto table = record::Table::of<L>("OAuthEntry", {
      record::required<&L::type>("type"),
      record::required<&L::access>("access").holds_secrets(),
      record::required<&L::refresh>("refresh").holds_secrets(),
      record::required<&L::expires>("expires"),
      record::required<&L::issuer>("issuer"),
      record::required<&L::client_id>("client_id"),
      record::required<&L::token_endpoint>("token_endpoint"),
      record::optional<&L::server>("server").left_out(),
  });
  return table;
}

void StoredLogin::take(const llm::TokenAnswer& answer) {
  access = answer.access_token;
  // An answer to a renewal may bring no new refresh token; the old one then stays in use.
  refresh = answer.refresh_token.value_or(refresh);
  expires = answer.end_ms(std::chrono::minutes(5));
}

StoredLogin log_in(const std::string& issuer, const std::string& client_id,
                   const llm::DeviceUser& user) {
  http::Client http;
  const llm::DeviceService service = llm::discover_service(http, issuer, client_id);
  const llm::TokenAnswer answer = llm::log_in_by_device(http, service, user);
  // Without one, the login couldn't be renewed once its access token ends, so it is refused at the
  // start.
  if (!answer.refresh_token)
    throw LlmError(LlmError::Kind::auth,
                   "OIDC token response carried no refresh_token; request the `offline_access` "
                   "scope and enable it on the Keycloak client");
  StoredLogin login{
      .issuer = issuer, .client_id = client_id, .token_endpoint = service.token_url};
  login.take(answer);
  return login;
}

std::optional<StoredLogin> current_login(const fs::path& data_dir, std::chrono::milliseconds patience,
                                         std::string_view refused) {
  // One deadline for everything: if 2 of 5 seconds are gone when the request begins, it gets the
  // remaining 3.
  const auto end = Clock::now() + patience;
  const llm::SignIns sign_ins(data_dir);
  std::optional<StoredLogin> login;
  try {
    login = sign_ins.find<StoredLogin>(StoredLogin::name);
    // The check is made again on `latest`, as another process may have renewed the entry since
    // find(); then no request is needed. Rounding up keeps a rest of 0.4 ms from becoming a
    // timeout of 0.
    if (login && !lasts(*login, refused))
      login = sign_ins.renew<StoredLogin>(
          StoredLogin::name, {.end = end}, [&](StoredLogin& latest) {
            if (!lasts(latest, refused))
              renew(latest, std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now()));
          });
  } catch (const std::exception&) {
    // The server will say so.
  }
  // After a failure this is still what find() returned, perhaps a token past its end, or nothing
  // if reading failed.
  return login;
}

std::optional<StoredLogin> last_login(const fs::path& data_dir) {
  try {
    return llm::SignIns(data_dir).find<StoredLogin>(StoredLogin::name);
  } catch (const std::exception&) {
    return std::nullopt;
  }
}

// The first server named keeps the login, and later calls change nothing. The early return spares
// a rewrite, and the check inside renew() covers a server set in between. Unlike in last_login(),
// a failure to store reaches the caller.
void give_login_to(const fs::path& data_dir, std::string_view server) {
  const auto last = last_login(data_dir);
  if (!last || last->server) return;
  llm::SignIns(data_dir).renew<StoredLogin>(StoredLogin::name, {}, [&](StoredLogin& login) {
    if (!login.server) login.server = server;
  });
}

}  // namespace orvane::cli
