// Whose key is this? Whoever sends something to a server asks here what to send with it. Each credential
// belongs to one server, and no other one ever sees it:
//
//   named    ORVANE_AUTH_TOKEN: for the server in ORVANE_SERVER_URL; without that, for the one that a command
//            is about
//   own      the token that this machine's own server asks for, from config.toml
//   key      what this machine was given for a server with `--auth-token`, in a file that is named by the
//            server's address: <data>/server-keys/https%3A%2F%2Fmemory.example.org
//   sign_in  of a person at their organisation (cli/server/stored_login.h)
//   profile  that of a server which a checkout selects by its name (cli/settings/server_profiles.h)
#pragma once

#include <chrono>
#include <filesystem>
#include <string>
#include <string_view>

#include "base/process_env.h"
#include "core/settings.h"

namespace orvane::cli {

struct Credential {
  enum class Kind { none, named, own, key, sign_in, profile };

  Kind kind = Kind::none;
  std::string token{};
  std::filesystem::path data_dir{};  // with the sign-in, to renew it

  explicit operator bool() const { return !token.empty(); }
  // It lies in a file of this machine, where every later call to that server finds it too.
  bool is_kept() const { return *this && kind != Kind::named && kind != Kind::profile; }
  auto operator<=>(const Credential&) const = default;
};

// Who manages a server of their own does so with its token, and their agents may have a key that says whose
// they are.
enum class Sender { person, agent };

// `server` is its URL, with or without an endpoint. A sign-in that has ended is renewed within `patience`.
Credential credential_for(std::string_view server, Sender sender, const Config& config, const ProcessEnv& env,
                          std::chrono::milliseconds patience = std::chrono::seconds(30));

// The same without what the environment says. For what others have left to be sent, each for its own server.
Credential kept_credential(std::string_view server, Sender sender, const Config& config,
                           std::chrono::milliseconds patience = std::chrono::seconds(30));

// What to send of it now: a sign-in ends every few minutes, and agents work for days.
std::string current_token(const Credential& credential,
                          std::chrono::milliseconds patience = std::chrono::seconds(30));

// The server has answered 401. Returns whether it may take the credential now: that of a sign-in is renewed,
// however long it should have lasted.
bool renew_refused(Credential& credential, std::chrono::milliseconds patience = std::chrono::seconds(30));
// What else to do about it: the id of a text.
std::string_view advice_on_refused(const Credential& credential);

// Where this machine's own server is: where it listens now, else where its settings put it. Empty where they
// don't say.
std::string own_address(const Config& config);
// Whether it is reached there.
bool is_own_address(std::string_view url, const Config& config);

// --- Keys ----------------------------------------------------------------------------------------

std::filesystem::path key_path(const std::filesystem::path& data_dir, std::string_view server);
void keep_key(const std::filesystem::path& data_dir, std::string_view server, std::string_view key);
bool has_keys(const std::filesystem::path& data_dir);
void remove_keys(const std::filesystem::path& data_dir);

}  // namespace orvane::cli
