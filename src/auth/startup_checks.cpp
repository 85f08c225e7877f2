/*
 * Refuses a start, by throwing std::runtime_error with advice for the operator, when the
 * authentication settings contradict each other or don't fit the accounts in the database.
 * check_auth_settings needs no database. check_auth_accounts also writes: it may store a hash of
 * the pepper and create the first root. Its steps lean on their order: the pepper is settled
 * before tokens are hashed with it, and a root just created is there when the roots are counted.
 */
#include "auth/startup_checks.h"

#include <fmt/format.h>
#include <stdexcept>

#include "auth/client_address.h"
#include "auth/new_password.h"
#include "auth/root_name.h"
#include "auth/secret_hash.h"
#include "base/error.h"
#include "base/log.h"
#include "core/account.h"
#include "store/people/accounts.h"
#include "store/people/api_credentials.h"

namespace orvane {
namespace {

constexpr log::Target log_serve{"orvane_cli::commands::serve"};

// The file itself isn't read here: only a path without a bearer_token throws, and a token from
// whatever source satisfies the check.
void check_bearer_token_file(const AuthSettings& auth) {
  if (!auth.bearer_token_file || auth.bearer_token) return;
  throw std::runtime_error(
      fmt::format("[auth].bearer_token_file names {}, which is missing or empty; refusing to serve "
                  "without the bearer token it should hold. Run `orvane auth enable` to create a "
                  "new one, or restore it from your separate secret backup (`orvane backup` "
                  "intentionally excludes auth token files).",
                  auth.bearer_token_file->string()));
}

// Ties the database to one pepper through a stored hash of it. A missing or different pepper is
// fatal only while valid API credentials exist, since it is needed to recognise their tokens;
// without them a new pepper just replaces the old one.
void bind_or_verify_pepper(db::Connection& db, const AuthSettings& auth) {
  const bool has_credentials = api_credentials::any_valid(db, now_micros());
  if (!auth.token_pepper) {
    if (!has_credentials) return;
    throw std::runtime_error(
        "api credentials exist but [auth].token_pepper is missing or blank; restore the original "
        "pepper from configuration backup before serving, or give them up: set a new one (`orvane "
        "generate-auth-token`), and start once with `orvane serve --revoke-api-keys`");
  }
  if (const auto verifier = api_credentials::pepper_verifier(db)) {
    const bool is_same = in_context("verifying the configured API credential pepper",
                                    [&] { return verify_secret(*auth.token_pepper, *verifier); });
    if (is_same) return;
    if (has_credentials)
      throw std::runtime_error(
          "[auth].token_pepper does not match the pepper that hashed the restored API credentials; "
          "restore the original external config or token_pepper before serving (orvane backup does "
          "not archive config files outside the data dir), or give the credentials up: start once with "
          "`orvane serve --revoke-api-keys`");
  }
  // Reached with a first pepper, or with a changed one that no valid credential depends on. Later
  // starts are measured against the hash written here.
  in_context("binding the configured API credential pepper", [&] {
    api_credentials::set_pepper_verifier(db, hash_secret(*auth.token_pepper), now_micros());
  });
}

// A token that is also a user's would make that user root.
void check_secret_collisions(db::Connection& db, const AuthSettings& auth) {
  // Without a pepper no token can be hashed for the comparison; bind_or_verify_pepper has by then
  // thrown if valid credentials exist.
  if (!auth.token_pepper) return;
  for (const auto& [name, token] :
       {std::pair("bearer_token", &auth.bearer_token),
        std::pair("actor_proxy_bearer_token", &auth.actor_proxy_bearer_token),
        std::pair("recovery_token", &auth.recovery_token)}) {
    // The pointer leads to the optional, so unset tokens are skipped. The secret is hashed with
    // the pepper first because the database is searched by hash.
    if (*token &&
        api_credentials::exists(db, api_credentials::hash_of(**token, *auth.token_pepper)))
      throw std::runtime_error(fmt::format(
          "[auth].{} collides with an existing API credential; configure a distinct secret", name));
  }
}

void create_first_root(db::Connection& db, const AuthSettings& auth) {
  if (!auth.initial_root_password) return;
  // This comes before the checks of name and password, so a setting left in place after the first
  // start only causes a warning: it neither resets root's password nor stops the server.
  if (accounts::has_had_root(db)) {
    log_serve.warn(
        "[auth].initial_root_password is ignored because bootstrap already completed; unset "
        "ORVANE_AUTH__INITIAL_ROOT_PASSWORD");
    return;
  }
  const std::string username = root_name(auth);
  if (const auto fault = account::username_fault(username))
    throw std::runtime_error("[auth].root_username can't be the name of an account: " + *fault);
  if (password_fault(*auth.initial_root_password, username, auth, db))
    throw std::runtime_error(
        "[auth].initial_root_password does not meet policy: it has 12 to 1024 bytes, and is "
        "neither the user's name nor a token of this server");
  in_context("bootstrapping root user", [&] {
    accounts::create_first_root(db,
                                {.username = username,
                                 .name = auth.root_name,
                                 .email = auth.root_email,
                                 .password_hash = hash_secret(*auth.initial_root_password)},
                                now_micros());
  });
  log_serve.warn(
      "root user bootstrapped; unset ORVANE_AUTH__INITIAL_ROOT_PASSWORD so the plaintext is not "
      "kept in the process environment");
}

// The configuration may have got the name later.
void warn_of_roots_namesake(db::Connection& db, const AuthSettings& auth) {
  if (auth.root_issuer) return;
  // In whatever letters: whoever signs in at a proxy may type "Ben" for "ben".
  for (const users::User& user : users::meant_by(db, root_name(auth)))
    if (user.role != users::Role::root)
      log_serve.warn(
          "an ordinary account has the name of this server's root, and may see or do what is root's; "
          "give it the role root, or set [auth].root_username to another name",
          {{"username", user.username}});
}

// One of three is enough: a recovery token, a static bearer token or a usable root. A disabled
// root doesn't count, so disabling the last one stops the next start unless one of the tokens is
// set.
void check_somebody_is_root(db::Connection& db, const AuthSettings& auth) {
  if (auth.recovery_token || auth.bearer_token || users::count_usable_roots(db) > 0) return;
  throw std::runtime_error(
      "human authentication is enabled but no recoverable root user exists; set "
      "[auth].recovery_token to rebuild root via POST /auth/recovery, or run `orvane auth enable`: "
      "with a token of its own, the server has a root");
}

// Passes when both secrets are set or no user exists. The branches below only choose the message
// that fits what is missing.
void check_auth_secrets_present(db::Connection& db, const AuthSettings& auth) {
  if ((auth.token_pepper && auth.bearer_token) || !users::any_exist(db)) return;
  if (auth.token_pepper)
    throw std::runtime_error(
        "users exist but [auth].bearer_token is missing or blank; configure the original static "
        "root bearer token before serving");
  // By this point bind_or_verify_pepper has found no valid API credentials, as it would have
  // thrown for the missing pepper; that is why a newly generated one will do.
  if (auth.bearer_token)
    throw std::runtime_error(
        "users exist but [auth].token_pepper is missing or blank; no API key hangs on the old one, so set it "
        "to the output of `orvane generate-auth-token` before serving");
  throw std::runtime_error(
      "users exist but [auth].token_pepper and [auth].bearer_token are missing or blank; restore "
      "both original secrets from configuration backup before serving, or set each to an output of `orvane "
      "generate-auth-token`");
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
  for (const std::string& network : auth.trusted_proxy_cidrs) {
    // Parsed only for the exception. The entry's text goes in front of the parser's reason, since
    // several networks may be listed.
    try {
      Network::parse(network);
    } catch (const std::invalid_argument& error) {
      throw std::runtime_error(
          fmt::format("invalid [auth].trusted_proxy_cidrs entry {}: {}", network, error.what()));
    }
  }
  check_auth_consistency(auth);
}

void check_auth_accounts(db::Connection& db, const AuthSettings& auth) {
  bind_or_verify_pepper(db, auth);
  check_secret_collisions(db, auth);
  create_first_root(db, auth);
  warn_of_roots_namesake(db, auth);
  // A recovery token also leads into the first branch, where it satisfies the check at once, so
  // users without a pepper or bearer token don't stop such a start. The second branch wants both
  // secrets as soon as a user exists.
  if (auth.recovery_token || accounts::people_sign_in(db))
    check_somebody_is_root(db, auth);
  else
    check_auth_secrets_present(db, auth);
}

}  // namespace orvane
