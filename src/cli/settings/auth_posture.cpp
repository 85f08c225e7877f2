/*
 * Sorts a server by whether it has a token and, failing that, by whether its address is on this
 * machine, and words the result for people.
 */
#include "cli/settings/auth_posture.h"

#include "cli/settings/config.h"

namespace orvane::cli {

const record::Names& names_of(AuthPosture) {
  using enum AuthPosture;
  static const record::Names names("AuthPosture", {
      {token, "token"},
      {none_loopback, "none_loopback"},
      {none, "none"},
  });
  return names;
}

AuthPosture auth_posture_of(bool has_token, std::string_view server_url) {
  // A token settles it, wherever the server is. Without one, an address that can't be parsed
  // counts as `none`.
  if (has_token) return AuthPosture::token;
  return is_this_machine(server_url) ? AuthPosture::none_loopback : AuthPosture::none;
}

std::string describe_auth_posture(AuthPosture posture, const Localizer& localizer) {
  switch (posture) {
    case AuthPosture::token: return localizer.text("cli-auth-posture-token");
    case AuthPosture::none_loopback:
      return localizer.text("cli-auth-posture-loopback", {{"value0", "orvane auth enable"}});
    case AuthPosture::none: break;
  }
  return localizer.text("cli-auth-posture-none");
}

}  // namespace orvane::cli
