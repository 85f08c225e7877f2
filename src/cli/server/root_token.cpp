/*
 * Provides the token of this machine's own server: the one in its file, or a new random one that
 * is written there first. The file is the configured one, else one in the data directory.
 */
#include "cli/server/root_token.h"

#include <vector>

#include "base/digest.h"
#include "base/error.h"
#include "base/files.h"
#include "base/terminal.h"
#include "cli/settings/server_profiles.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;

fs::path root_token_file(const Config& config) {
  if (config.auth.bearer_token_file) return *config.auth.bearer_token_file;
  const ServerProfiles others = load_server_profiles(config.data_dir);
  // With a profile called "default" this becomes "own-default", and "own-own-default" if that is
  // taken too, so that a profile's token isn't used as this server's.
  std::string name = "default";
  while (others.contains(name)) name = "own-" + name;
  return server_token_path(config.data_dir, name);
}

}  // namespace

std::string new_secret(std::size_t size) {
  std::vector<std::uint8_t> bytes(size);
  digest::fill_random(bytes);
  return digest::hex(bytes);
}

std::string RootToken::setting(const fs::path& data_dir) const {
  // With the data in /d, "/d/auth-tokens/default" becomes "auth-tokens/default". For "/etc/token"
  // the relative path would begin with "..", so the full one stays.
  const fs::path relative = file.lexically_relative(data_dir);
  return relative.empty() || *relative.begin() == ".." ? file : relative;
}

RootToken provide_root_token(const Config& config) {
  const fs::path file = root_token_file(config);
  if (auto token = files::read_trimmed(file)) return {file, std::move(*token), false};
  std::string token = new_secret();
  in_context("writing the root bearer token to " + display_path(file),
             [&] { files::replace(file, token); });
  return {file, std::move(token), true};
}

}  // namespace orvane::cli
