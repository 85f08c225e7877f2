/*
 * Decides which secret goes with a request to a given server, and manages the files that hold keys
 * by server. credential_for looks at the environment first and leaves the rest to kept_credential,
 * which weighs this machine's own token, a key file and a sign-in. The result then goes to
 * current_token before sending, to renew_refused after a refusal, and to advice_on_refused for
 * what to tell the user. Addresses are compared as parsed URLs, so an endpoint at their end makes
 * no difference.
 */
#include "cli/server/credentials.h"

#include <optional>
#include <system_error>

#include "base/error.h"
#include "base/files.h"
#include "base/text.h"
#include "base/url.h"
#include "cli/server/serve_lock.h"
#include "cli/server/stored_login.h"
#include "cli/settings/config.h"
#include "core/account.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using Kind = Credential::Kind;

// "https://example.org/memory" for "https://ana:pw@EXAMPLE.org/memory/mcp?profile=core". Empty for what is no URL:
// nothing is sent there either.
std::string address_of(std::string_view server) {
  const std::optional<Url> url = Url::parse(text::trim(server));
  if (!url) return "";
  std::string_view path = url->path;
  const auto without = [&](std::string_view ending) {
    while (path.ends_with(ending)) path.remove_suffix(ending.size());
  };
  without("/");
  if (path.ends_with("/mcp")) path.remove_suffix(4);
  // Once more, for the slash before the endpoint: "/memory/mcp/" becomes "/memory/mcp", then
  // "/memory/", then "/memory".
  without("/");
  return url->scheme + "://" + url->authority() + std::string(path);
}

bool is_same_host(std::string_view a, std::string_view b) {
  const auto first = Url::parse(text::trim(a)), second = Url::parse(text::trim(b));
  return first && second && first->scheme == second->scheme && first->authority() == second->authority();
}

// Where no server has ever run, the token in config.toml is for the server that stands beside it. `init` leaves
// one in the data directory, which is for a server to come.
bool is_client_of(std::string_view server, const Config& config) {
  const auto& file = config.auth.bearer_token_file;
  return config.stored_server_url && is_same_host(*config.stored_server_url, server) &&
         !fs::exists(config.data_dir / "db" / "memory.sqlite") &&
         !(file && files::is_within(*file, config.data_dir));
}

Credential sign_in_for(std::string_view server, const Config& config, std::chrono::milliseconds patience) {
  const std::optional<StoredLogin> last = last_login(config.data_dir);
  // A sign-in that doesn't say its server counts for the one in the settings.
  if (!last || !is_same_host(last->server.value_or(config.server_url), server)) return {};
  // Without patience the stored login is taken as it lies there, even if it has ended.
  const auto login = patience.count() > 0 ? current_login(config.data_dir, patience) : last;
  return login ? Credential{Kind::sign_in, login->access, config.data_dir} : Credential{};
}

}  // namespace

Credential credential_for(std::string_view server, Sender sender, const Config& config, const ProcessEnv& env,
                          std::chrono::milliseconds patience) {
  if (const auto named = env.text("ORVANE_AUTH_TOKEN")) {
    const auto named_server = env.text("ORVANE_SERVER_URL");
    // A named token that is for another server is passed over, and the search goes on below as if
    // it were not set.
    if (!named_server || is_same_host(*named_server, server)) {
      // Whoever finds the same one in its file needs nobody to name it.
      try {
        // No patience, since this only compares. Returning the kept one preserves its kind:
        // is_kept() holds, and a sign-in can still be renewed, which a bare named token can't.
        const Credential kept = kept_credential(server, sender, config, {});
        if (kept.token == *named) return kept;
      } catch (const std::system_error&) {  // its file is another user's
      }
      return {Kind::named, *named};
    }
  }
  return kept_credential(server, sender, config, patience);
}

Credential kept_credential(std::string_view server, Sender sender, const Config& config,
                           std::chrono::milliseconds patience) {
  // Without an address there is nothing to look up a key by, and neither token nor sign-in may go
  // there.
  if (address_of(server).empty()) return {};
  const auto& token = config.auth.stored_token;
  const Credential own = token && (is_own_address(server, config) || is_client_of(server, config))
                             ? Credential{Kind::own, *token}
                             : Credential{};
  // An agent goes on to the key file first, so that its requests carry its own key where there is
  // one. A person's key file counts only where the own token doesn't apply.
  if (own && sender == Sender::person) return own;
  // A blank file is no reason to become root.
  if (const auto key = files::read_if_exists(key_path(config.data_dir, server)))
    return {Kind::key, std::string(text::trim(*key))};
  return own ? own : sign_in_for(server, config, patience);
}

// Where no login can be had any more, the token that the credential came with is sent all the
// same.
std::string current_token(const Credential& credential, std::chrono::milliseconds patience) {
  if (credential.kind != Kind::sign_in) return credential.token;
  const auto login = current_login(credential.data_dir, patience);
  return login ? login->access : credential.token;
}

bool renew_refused(Credential& credential, std::chrono::milliseconds patience) {
  if (credential.kind != Kind::sign_in) return false;
  // The refused token is passed along, so that it isn't taken for a good one because its time is
  // not yet up.
  const auto login = current_login(credential.data_dir, patience, credential.token);
  // The same token again is no renewal: true promises the caller that a second try sends something
  // else.
  if (!login || login->access == credential.token) return false;
  credential.token = login->access;
  return true;
}

std::string_view advice_on_refused(const Credential& credential) {
  // The order matters: the kind decides for sign-ins and profiles, whatever their token looks
  // like. Only the other kinds are told apart by the token's prefix.
  if (!credential) return "cli-refused-nobody";
  if (credential.kind == Kind::sign_in) return "cli-refused-sign-in";
  if (credential.kind == Kind::profile) return "cli-refused-profile";
  return credential.token.starts_with(account::api_key_prefix) ? "cli-refused-key" : "cli-refused-token";
}

std::string own_address(const Config& config) {
  // A server that runs now may listen elsewhere than the settings say, so its address goes first.
  if (auto url = serving_url(config.data_dir)) return *std::move(url);
  const auto bound = local_url_for_bind(config.bind);
  return bound ? *bound + config.base_path : "";
}

bool is_own_address(std::string_view server, const Config& config) {
  const auto url = Url::parse(text::trim(server)), own = Url::parse(own_address(config));
  if (!url || !own || url->port != own->port) return false;
  return url->host == own->host || (is_this_machine(server) && is_this_machine(own->text()));
}

// --- Keys ----------------------------------------------------------------------------------------

fs::path key_path(const fs::path& data_dir, std::string_view server) {
  // Slashes are encoded too, so the whole address is a single file name.
  return data_dir / "server-keys" / percent_encode(address_of(server));
}

void keep_key(const fs::path& data_dir, std::string_view server, std::string_view key) {
  const fs::path path = key_path(data_dir, server);
  // The first key finds no directory yet; it has to exist before the file is put there.
  files::create_private_directories(path.parent_path());
  files::replace(path, key);
}

bool has_keys(const fs::path& data_dir) {
  std::error_code missing;
  // The left side has to run first, as it sets `missing`. A directory that can't be read makes
  // is_empty return false, and the second test turns that into "no keys".
  return !fs::is_empty(data_dir / "server-keys", missing) && !missing;
}

void remove_keys(const fs::path& data_dir) {
  fs::remove_all(data_dir / "server-keys");
  // Agents in the sandbox have copies (cli/jail/jail.h).
  std::error_code missing;
  // Without a "jails" directory the iterator is at its end at once, and removing what isn't there
  // is no error.
  for (const fs::directory_entry& jail : fs::directory_iterator(data_dir / "jails", missing))
    for (const char* keys : {"server-keys", "auth-tokens"}) fs::remove_all(jail.path() / keys);
}

}  // namespace orvane::cli
