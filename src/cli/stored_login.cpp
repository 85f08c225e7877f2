#include "cli/stored_login.h"

#include <algorithm>
#include <chrono>
#include <stdexcept>

#include "base/file_lock.h"
#include "base/files.h"
#include "base/http_client.h"
#include "base/record.h"
#include "base/time.h"
#include "base/url.h"
#include "cli/config.h"
#include "llm/exchange.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

constexpr std::string_view entry = "oidc";
constexpr std::uint64_t renewed_before_end_ms = 60'000;
constexpr std::uint64_t usual_lifetime_s = 300;
constexpr std::uint64_t longest_lifetime_s = 100ull * 365 * 24 * 60 * 60;

struct Login {
  std::string type;
  std::string access;
  std::string refresh;
  std::uint64_t expires = 0;  // in milliseconds since the Unix epoch
  std::string issuer;
  std::string client_id;
  std::string token_endpoint;

  bool lasts() const {
    return expires > static_cast<std::uint64_t>(now_micros() / 1000) + renewed_before_end_ms;
  }
  static const record::Table& table() {
    static const auto table = record::Table::of<Login>("OAuthEntry", {
        record::required<&Login::type>("type"),
        record::required<&Login::access>("access").holds_secrets(),
        record::required<&Login::refresh>("refresh").holds_secrets(),
        record::required<&Login::expires>("expires"),
        record::required<&Login::issuer>("issuer"),
        record::required<&Login::client_id>("client_id"),
        record::required<&Login::token_endpoint>("token_endpoint"),
    });
    return table;
  }
};

json::Value read_file(const fs::path& file) {
  const auto text = files::read_if_exists(file);
  return text ? json::parse(*text) : json::Value();
}

std::optional<Login> login_in(const json::Value& logins) {
  const json::Value* login = json::find(logins, entry);
  if (!login || json::text_of(*login, "type") != "oauth") return std::nullopt;
  return record::from_json<Login>(*login);
}

void renew(Login& login, std::chrono::milliseconds patience) {
  const auto endpoint = Url::parse(login.token_endpoint);
  if (!endpoint || (endpoint->scheme != "https" && !is_this_machine(login.token_endpoint)))
    throw std::runtime_error("the token endpoint must use https");
  http::Client::Request request{.url = *endpoint, .method = "POST", .timeout = patience};
  request.headers.add("Content-Type", "application/x-www-form-urlencoded");
  request.body = form_encode({{"grant_type", "refresh_token"},
                              {"refresh_token", login.refresh},
                              {"client_id", login.client_id}});
  const auto response = http::Client().send(request);
  if (!response.is_success()) throw std::runtime_error("the identity provider refused");

  const auto answer = record::from_json<llm::TokenAnswer>(json::parse(response.body));
  login.access = answer.access_token;
  login.refresh = answer.refresh_token.value_or(login.refresh);
  const std::uint64_t lifetime_s =
      std::min(answer.expires_in.value_or(usual_lifetime_s), longest_lifetime_s);
  login.expires = static_cast<std::uint64_t>(now_micros() / 1000) + lifetime_s * 1000;
}

}  // namespace

std::optional<std::string> stored_login_token(const fs::path& data_dir,
                                              std::chrono::milliseconds patience) {
  using Clock = std::chrono::steady_clock;
  const auto end = Clock::now() + patience;
  const fs::path file = data_dir / "auth.json";
  std::optional<Login> login;
  try {
    login = login_in(read_file(file));
    if (!login || login->lasts()) return login ? std::optional(login->access) : std::nullopt;

    // Others use the file too, and a provider takes each refresh token once only.
    const auto lock = FileLock::lock_before(end, data_dir / "auth.json.lock");
    if (!lock) return login->access;
    json::Value logins = read_file(file);
    Login latest = login_in(logins).value_or(*login);
    if (!latest.lasts()) {
      renew(latest, std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now()));
      logins.as_object()[entry] = record::to_json(latest);
      files::replace(file, json::write_pretty(logins));
    }
    return latest.access;
  } catch (const std::exception&) {
    return login ? std::optional(login->access) : std::nullopt;
  }
}

std::optional<std::string> last_login_token(const fs::path& data_dir) {
  try {
    const auto login = login_in(read_file(data_dir / "auth.json"));
    return login ? std::optional(login->access) : std::nullopt;
  } catch (const std::exception&) {
    return std::nullopt;
  }
}

}  // namespace orvane::cli
