/*
 * Turns a Google credentials file into access tokens and keeps each until shortly before its end.
 * `token` reads the file when first needed, then either signs a statement with the key of a
 * service account or presents a person's refresh token, and stores what the service answers.
 * Credentials, token and end time are shared between threads, so `token`, `forget` and `project`
 * hold `lock_` while they touch them. Credentials that turn out to be unusable are dropped, and
 * the next call reads the file again.
 */
#include "llm/google_login.h"

#include <algorithm>
#include <fmt/format.h>
#include <system_error>

#include "base/digest.h"
#include "base/files.h"
#include "base/rsa.h"
#include "base/text.h"
#include "base/time.h"
#include "llm/error.h"
#include "llm/exchange.h"
#include "llm/token_request.h"

namespace orvane::llm {

namespace fs = std::filesystem;
using Kind = LlmError::Kind;

// Both kinds of files in one: what the other kind has is missing.
struct GoogleLogin::Credentials {
  std::string type;
  // Stays in force when the file names no address.
  std::string token_uri = "https://oauth2.googleapis.com/token";
  // Of a service account.
  std::optional<std::string> client_email;
  std::optional<std::string> private_key;
  std::optional<std::string> project_id;
  // Of a person.
  std::optional<std::string> client_id;
  std::optional<std::string> client_secret;
  std::optional<std::string> refresh_token;
  std::optional<std::string> quota_project_id;

  bool is_service() const { return type == "service_account"; }

  static const record::Table& table() {
    using C = Credentials;
    // Only the type is required here. Which of the others must be there depends on it, and
    // parse_credentials checks that.
    static const auto table = record::Table::of<C>(
        "GoogleCredentials",
        {
            record::required<&C::type>("type"),
            record::defaulted<&C::token_uri>("token_uri"),
            record::optional<&C::client_email>("client_email"),
            record::optional<&C::private_key>("private_key").holds_secrets(),
            record::optional<&C::project_id>("project_id"),
            record::optional<&C::client_id>("client_id"),
            record::optional<&C::client_secret>("client_secret").holds_secrets(),
            record::optional<&C::refresh_token>("refresh_token").holds_secrets(),
            record::optional<&C::quota_project_id>("quota_project_id"),
        });
    return table;
  }
};

namespace {

constexpr std::string_view hint =
    "run `gcloud auth application-default login` again or point GOOGLE_APPLICATION_CREDENTIALS at "
    "a valid service-account key";
// A token with less than this left is replaced, so that a request started with it doesn't see it
// expire on the way.
constexpr std::int64_t renewed_before_end_ms = 5 * 60 * 1000;
constexpr std::uint64_t usual_lifetime_s = 3600;
constexpr std::uint64_t longest_lifetime_s = 24 * 3600;

fs::path usual_file(const ProcessEnv& env) {
  constexpr std::string_view name = "application_default_credentials.json";
  // The first variable names the file itself, the second only the directory in which it lies.
  if (const auto chosen = env.path("GOOGLE_APPLICATION_CREDENTIALS")) return *chosen;
  if (const auto directory = env.path("CLOUDSDK_CONFIG")) return *directory / name;
  return env.home().value_or(".") / ".config/gcloud" / name;
}

std::int64_t now_ms() {
  return now_micros() / 1000;
}

std::string base64url(std::string_view bytes) {
  return digest::base64url({reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size()});
}

// By which Google knows the service account: a statement that only the holder of its key can sign.
std::string signed_assertion(const GoogleLogin::Credentials& account) {
  // The claims count in seconds, not milliseconds. The members dereferenced below are there
  // because parse_credentials has insisted on them for service accounts.
  const std::int64_t now = now_ms() / 1000;
  const json::Object header{{"alg", "RS256"}, {"typ", "JWT"}};
  const json::Object claims{{"iss", *account.client_email},
                            {"scope", "https://www.googleapis.com/auth/cloud-platform"},
                            {"aud", account.token_uri},
                            {"iat", now},
                            {"exp", now + 3600}};
  // The signature covers exactly these encoded characters, so the same string must be signed and
  // sent; writing the JSON a second time might give other bytes.
  const std::string statement =
      base64url(json::write(header)) + "." + base64url(json::write(claims));
  try {
    // A KeyError passes through unchanged, since `token` answers it by naming the file and
    // dropping the credentials. Other failures of signing become an LlmError here and leave the
    // credentials in place.
    return statement + "." + base64url(rsa::sign_sha256(*account.private_key, statement));
  } catch (const rsa::KeyError&) {
    throw;
  } catch (const std::exception&) {
    throw LlmError(Kind::auth, "signing the service-account assertion failed");
  }
}

GoogleLogin::Credentials parse_credentials(const std::string& text) {
  auto credentials = record::from_json<GoogleLogin::Credentials>(json::parse(text));
  // Tests only whether the member is there. The exception gets the file's name in
  // `GoogleLogin::credentials`.
  const auto need = [](const std::optional<std::string>& member, std::string_view name) {
    if (!member) throw record::Error(fmt::format("missing field `{}`", name));
  };
  if (credentials.is_service()) {
    need(credentials.client_email, "client_email");
    need(credentials.private_key, "private_key");
  } else if (credentials.type == "authorized_user") {
    need(credentials.client_id, "client_id");
    need(credentials.client_secret, "client_secret");
    need(credentials.refresh_token, "refresh_token");
  } else {
    throw record::Error(fmt::format(
        "credential type `{}` is not supported; use `gcloud auth application-default login` "
        "(authorized_user) or a service-account key",
        credentials.type));
  }
  return credentials;
}

}  // namespace

GoogleLogin::GoogleLogin(const ProcessEnv& env) : file_(usual_file(env)) {}

// Read once it is there: until then the user may still sign in.
const GoogleLogin::Credentials& GoogleLogin::credentials() {
  // The caller must hold `lock_`. The reference returned lasts only until `credentials_` is reset.
  if (credentials_) return *credentials_;
  try {
    credentials_ = std::make_shared<Credentials>(parse_credentials(files::read(file_)));
    return *credentials_;
  } catch (const std::system_error& error) {
    // Caught ahead of std::exception, its base class, because only a file that can't be read gets
    // the hint here.
    throw LlmError(Kind::auth, fmt::format("read google credentials {}: {}; {}", file_.string(),
                                           error.code().message(), hint));
  } catch (const std::exception& error) {
    throw LlmError(Kind::auth,
                   fmt::format("google credentials {}: {}", file_.string(), error.what()));
  }
}

std::string GoogleLogin::token(http::Client& http, const std::stop_token& stop) {
  const auto guard = lock_unless_stopped(lock_, stop);
  const Credentials& account = credentials();
  const std::int64_t now = now_ms();
  // With an end at 1,000,000 ms, the stored token is returned up to 699,999 ms; from 700,000 ms on
  // a new one is fetched. An empty token, as after `forget`, is replaced whatever its end time
  // says.
  if (!token_.empty() && now + renewed_before_end_ms < token_end_ms_) return token_;

  TokenRequest request{.label = "google token exchange failed",
                       .hint = hint,
                       .url = account.token_uri,
                       .stop = stop};
  if (account.is_service()) {
    try {
      request.form = {{"grant_type", "urn:ietf:params:oauth:grant-type:jwt-bearer"},
                      {"assertion", signed_assertion(account)}};
    } catch (const rsa::KeyError& error) {
      // `account` refers into these credentials and mustn't be used after this; the message needs
      // only the path and the error.
      credentials_.reset();
      throw LlmError(Kind::auth,
                     fmt::format("google credentials {}: {}", file_.string(), error.what()));
    }
  } else {
    request.form = {{"grant_type", "refresh_token"},
                    {"client_id", *account.client_id},
                    {"client_secret", *account.client_secret},
                    {"refresh_token", *account.refresh_token}};
  }
  try {
    const auto answer = read_answer<TokenAnswer>(ask_for_token(http, request));
    token_ = answer.access_token;
    // Held to a day before the conversion, so that a huge `expires_in` can't overflow the signed
    // product below. Without one, 3600 s make 3,600,000 ms.
    const std::uint64_t lifetime_s =
        std::min(answer.expires_in.value_or(usual_lifetime_s), longest_lifetime_s);
    // Counted from the time before the request, so the end is set too early rather than too late.
    token_end_ms_ = now + static_cast<std::int64_t>(lifetime_s) * 1000;
    return token_;
  } catch (const LlmError& error) {
    // The user will sign in again, and the server should notice.
    if (error.kind() == Kind::auth) credentials_.reset();
    throw;
  }
}

void GoogleLogin::forget(const std::string& token, const std::stop_token& stop) {
  const auto guard = lock_unless_stopped(lock_, stop);
  // Another thread may have fetched a new token since this one was refused. Only the refused one
  // is cleared, which spares a needless exchange.
  if (token_ == token) token_.clear();
}

std::optional<std::string> GoogleLogin::project(const std::stop_token& stop) {
  const auto guard = lock_unless_stopped(lock_, stop);
  const Credentials& account = credentials();
  // A person's file has no project of its own, only the one that is charged for quota. A blank
  // name counts as none.
  const auto& project = account.is_service() ? account.project_id : account.quota_project_id;
  return text::is_blank(project.value_or("")) ? std::nullopt : project;
}

}  // namespace orvane::llm
