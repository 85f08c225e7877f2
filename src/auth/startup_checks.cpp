#include "auth/startup_checks.h"

#include <fmt/format.h>
#include <stdexcept>

#include "auth/secret_hash.h"
#include "base/error.h"
#include "store/api_credentials.h"
#include "store/users.h"

namespace orvane {
namespace {

void check_bearer_token_file(const AuthSettings& auth) {
  if (!auth.bearer_token_file || auth.bearer_token) return;
  throw std::runtime_error(
      fmt::format("[auth].bearer_token_file names {}, which is missing or empty; refusing to serve "
                  "without the bearer token it should hold. Run `orvane auth enable` to create a "
                  "new one, or restore it from your separate secret backup (`orvane backup` "
                  "intentionally excludes auth token files).",
                  auth.bearer_token_file->string()));
}

void check_nobody_signs_in(const AuthSettings& auth) {
  for (const auto& [name, value] : {std::pair("initial_root_password", &auth.initial_root_password),
                                    std::pair("recovery_token", &auth.recovery_token)}) {
    if (*value)
      throw std::runtime_error(fmt::format(
          "[auth].{} asks for people to sign in with passwords, which this build cannot do yet; "
          "remove it to serve programs with tokens only",
          name));
  }
}

void bind_or_verify_pepper(db::Connection& db, const AuthSettings& auth) {
  const bool has_credentials = api_credentials::any_exist(db);
  if (!auth.token_pepper) {
    if (!has_credentials) return;
    throw std::runtime_error(
        "api credentials exist but [auth].token_pepper is missing or blank; restore the original "
        "pepper from configuration backup before serving");
  }
  if (const auto verifier = api_credentials::pepper_verifier(db)) {
    const bool is_same = in_context("verifying the configured API credential pepper",
                                    [&] { return verify_secret(*auth.token_pepper, *verifier); });
    if (is_same) return;
    if (has_credentials)
      throw std::runtime_error(
          "[auth].token_pepper does not match the pepper that hashed the restored API credentials; "
          "restore the original external config or token_pepper before serving (orvane backup does "
          "not archive config files outside the data dir)");
  }
  in_context("binding the configured API credential pepper", [&] {
    api_credentials::set_pepper_verifier(db, hash_secret(*auth.token_pepper), now_micros());
  });
}

// A token that is also a user's would make that user root.
void check_secret_collisions(db::Connection& db, const AuthSettings& auth) {
  if (!auth.token_pepper) return;
  for (const auto& [name, token] :
       {std::pair("bearer_token", &auth.bearer_token),
        std::pair("actor_proxy_bearer_token", &auth.actor_proxy_bearer_token)}) {
    if (*token &&
        api_credentials::exists(db, api_credentials::hash_of(**token, *auth.token_pepper)))
      throw std::runtime_error(fmt::format(
          "[auth].{} collides with an existing API credential; configure a distinct secret", name));
  }
}

void check_auth_secrets_present(db::Connection& db, const AuthSettings& auth) {
  if ((auth.token_pepper && auth.bearer_token) || !users::any_exist(db)) return;
  if (auth.token_pepper)
    throw std::runtime_error(
        "users exist but [auth].bearer_token is missing or blank; configure the original static "
        "root bearer token before serving");
  if (auth.bearer_token)
    throw std::runtime_error(
        "users exist but [auth].token_pepper is missing or blank; restore the original pepper from "
        "configuration backup before serving");
  throw std::runtime_error(
      "users exist but [auth].token_pepper and [auth].bearer_token are missing or blank; restore "
      "both original secrets from configuration backup before serving");
}

void check_auth_consistency(const AuthSettings& auth) {
  if (auth.actor_proxy_bearer_token && !auth.bearer_token)
    throw std::runtime_error(
        "[auth].actor_proxy_bearer_token requires [auth].bearer_token so administration keeps a "
        "distinct root credential");
  if (auth.root_issuer.has_value() != auth.root_subject.has_value())
    throw std::runtime_error(
        "[auth].root_issuer and [auth].root_subject must be configured together because an OIDC "
        "subject is unique only within its issuer");
}

}  // namespace

void check_auth_settings(const AuthSettings& auth) {
  check_bearer_token_file(auth);
  check_nobody_signs_in(auth);
  check_auth_consistency(auth);
}

void check_auth_accounts(db::Connection& db, const AuthSettings& auth) {
  bind_or_verify_pepper(db, auth);
  check_secret_collisions(db, auth);
  check_auth_secrets_present(db, auth);
}

}  // namespace orvane
