/*
 * Decides whether a password may be chosen, and makes up temporary ones.
 */
#include "auth/new_password.h"

#include <array>
#include <vector>

#include "base/digest.h"
#include "core/account.h"
#include "store/people/api_credentials.h"

namespace orvane {

std::optional<std::string_view> password_fault(std::string_view password, std::string_view username,
                                               const AuthSettings& settings, db::Connection& db) {
  std::vector<std::string> secrets;
  for (const auto& secret : {settings.bearer_token, settings.actor_proxy_bearer_token})
    if (secret) secrets.push_back(*secret);
  // The faults returned are literals, so the view stays valid for the caller.
  if (!account::is_password(password, username, secrets))
    return "invalid password: does not meet policy";
  // A password must not double as a credential: neither as the recovery token nor as a stored API
  // credential, which is looked up by its hash and only with a pepper.
  const bool is_taken =
      password == settings.recovery_token ||
      (settings.token_pepper &&
       api_credentials::exists(db, api_credentials::hash_of(password, *settings.token_pepper)));
  return is_taken ? std::optional("password is reserved") : std::nullopt;
}

std::string new_temporary_password() {
  // 24 bytes give 32 base64url characters without padding.
  std::array<std::uint8_t, 24> secret;
  std::string password;
  do {
    digest::fill_random(secret);
    password = digest::base64url(secret);
  } while (account::has_reserved_prefix(password));
  return password;
}

}  // namespace orvane
