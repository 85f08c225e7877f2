/*
 * Lists the keys of the `auth` section for the settings table that contains it. `token_from_file`,
 * `token_file_is_default` and `stored_token` have no entry, since the loader works them out and
 * nobody sets them.
 */
#include "core/settings/auth.h"

namespace orvane {

// No entry here is marked as secret, though several are tokens or passwords: the mark is on the
// `auth` entry in `Config::table()`, for the section as a whole. Code that uses this table by
// itself doesn't find it.
const record::Table& AuthSettings::table() {
  using record::defaulted, record::optional;
  using S = AuthSettings;
  // That only one of `bearer_token` and `bearer_token_file` may be set is said in the text alone;
  // the table accepts entries one by one and compares none. Tokens and names are optional, so that
  // "not set" stays apart from any text, while the two switches start as false.
  static const auto table = record::Table::of<S>("AuthSettings", {
      optional<&S::bearer_token>("bearer_token")
          .says("The root bearer token itself. Prefer bearer_token_file; only one of the two may "
                "be set."),
      optional<&S::bearer_token_file>("bearer_token_file")
          .says("File that holds the root bearer token on one line, relative to the data "
                "directory."),
      defaulted<&S::new_projects_restricted>("new_projects_restricted")
          .says("Opens new projects only to root, their creator and users with a grant."),
      defaulted<&S::secure_cookie>("secure_cookie")
          .says("Marks the login cookie Secure. Needed behind an HTTPS reverse proxy."),
      optional<&S::root_username>("root_username")
          .says("Name of the root account, and of whoever writes with the root token."),
      optional<&S::root_issuer>("root_issuer")
          .says("OIDC issuer of the root identity, for identities that a trusted proxy asserts."),
      optional<&S::root_subject>("root_subject")
          .says("OIDC subject of the root identity at that issuer."),
      optional<&S::root_email>("root_email")
          .says("E-mail address noted with what the root token writes."),
      optional<&S::root_name>("root_name")
          .says("Display name noted with what the root token writes."),
      optional<&S::token_pepper>("token_pepper")
          .says("Mixed into the hash of every API key. Changing it makes all existing keys "
                "invalid."),
      optional<&S::actor_proxy_bearer_token>("actor_proxy_bearer_token")
          .says("Token of a gateway that signs people in and tells the server who they are."),
      optional<&S::initial_root_password>("initial_root_password")
          .says("Password with which the first start creates the root account; it must then be "
                "changed."),
      optional<&S::recovery_token>("recovery_token")
          .says("Resets the root password when nobody can sign in as root. At least 32 "
                "characters."),
      defaulted<&S::trusted_proxy_cidrs>("trusted_proxy_cidrs").also_as(record::comma_text)
          .says("Networks whose forwarded client addresses are believed when logins are limited."),
  });
  return table;
}

}  // namespace orvane
