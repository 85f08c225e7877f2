#include "cli/settings/server_profiles.h"

#include <algorithm>
#include <fmt/format.h>
#include <functional>
#include <set>
#include <system_error>

#include "base/error.h"
#include "base/files.h"
#include "base/text.h"
#include "base/toml.h"
#include "base/url.h"
#include "cli/checkout/checkout.h"
#include "cli/checkout/marker.h"
#include "cli/settings/config.h"
#include "core/sanitize.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using files::is_same_file;
using files::is_within;
using files::normalize;

ServerProfile parse_profile(const json::Object& table) {
  ServerProfile profile;
  for (const auto& member : table) {
    const std::string_view key = member.key();
    const json::Value& value = member.value();
    if (key == "url") {
      if (!value.is_string()) throw ConfigError("`url` must be a string");
      profile.url = normal_server_url(value.get_string());
    } else if (key == "roots") {
      if (!value.is_array()) throw ConfigError("`roots` must be an array");
      for (const json::Value& root : value.get_array()) {
        if (!root.is_string()) throw ConfigError("every `roots` entry must be a string");
        check_server_root(root.get_string());
        profile.roots.emplace_back(root.get_string());
      }
    } else {
      throw ConfigError("unknown key `{}`", key);
    }
  }
  if (profile.url.empty()) throw ConfigError("no `url`");
  return profile;
}

bool has_root_around(const ServerProfile& profile, const fs::path& checkout,
                     const std::optional<fs::path>& home) {
  return std::ranges::any_of(profile.roots, [&](const std::string& root) {
    if (root.front() != '~') return is_within(checkout, normalize(root));
    return home && is_within(checkout,
                             normalize(*home / root.substr(std::min<std::size_t>(2, root.size()))));
  });
}

// --- The choice of a checkout --------------------------------------------------------------------

// With a checkout, its place must be among the profile's roots.
ServerChoice choose(const fs::path& data_dir, const std::string& name,
                    const fs::path* checkout = nullptr, const std::optional<fs::path>& home = {}) {
  using enum ServerRefusal;
  const auto refused = [&](ServerRefusal reason) { return RefusedServer{reason, name}; };
  ServerProfiles profiles;
  try {
    profiles = load_server_profiles(data_dir);
  } catch (const std::exception&) {
    return refused(invalid_registry);
  }
  const auto found = profiles.find(name);
  if (found == profiles.end()) return refused(unknown_profile);
  const ServerProfile& profile = found->second;
  if (checkout && profile.roots.empty() && profiles.size() > 1) return refused(roots_required);
  if (checkout && !profile.roots.empty() && !has_root_around(profile, *checkout, home))
    return refused(outside_roots);
  const auto token = read_server_token(data_dir, name);
  if (!token) return refused(no_token);
  return ChosenServer{name, profile.url, *token};
}

// Returns whether something stayed.
bool clear_directory(const fs::path& directory, const std::function<bool(const fs::path&)>& stays) {
  bool any_stays = false;
  for (const fs::directory_entry& entry : fs::directory_iterator(directory)) {
    const bool is_directory = entry.is_directory() && !entry.is_symlink();
    if (stays(entry.path()) || (is_directory && clear_directory(entry.path(), stays)))
      any_stays = true;
    else
      fs::remove(entry.path());
  }
  return any_stays;
}

}  // namespace

// --- servers.toml --------------------------------------------------------------------------------

fs::path server_profiles_path(const fs::path& data_dir) {
  return data_dir / "servers.toml";
}

std::string read_server_profiles_text(const fs::path& data_dir) {
  constexpr std::size_t most_bytes = 65'536;
  const fs::path path = server_profiles_path(data_dir);
  std::error_code unknown;
  if (const auto size = fs::file_size(path, unknown); !unknown && size > most_bytes)
    throw ConfigError("servers.toml exceeds {} bytes", most_bytes);
  return in_context("cannot read servers.toml",
                    [&] { return files::read_if_exists(path).value_or(std::string()); });
}

ServerProfiles parse_server_profiles(const json::Object& document) {
  ServerProfiles profiles;
  for (const auto& top : document) {
    if (top.key() != "servers")
      throw ConfigError("unknown top-level key `{}` in servers.toml", std::string_view(top.key()));
    if (!top.value().is_object()) throw ConfigError("`servers` in servers.toml must be a table");
    for (const auto& member : top.value().get_object()) {
      const std::string name = member.key();
      if (!is_server_profile_name(name)) throw ConfigError("invalid profile name `{}`", name);
      if (!member.value().is_object()) throw ConfigError("profile `{}` must be a table", name);
      profiles[name] = in_context(fmt::format("profile `{}`", name),
                                  [&] { return parse_profile(member.value().get_object()); });
    }
  }
  return profiles;
}

ServerProfiles load_server_profiles(const fs::path& data_dir) {
  const std::string text = read_server_profiles_text(data_dir);
  return parse_server_profiles(
      in_context("servers.toml is not valid TOML", [&] { return toml::parse(text); }));
}

bool is_server_profile_name(std::string_view name) {
  // Windows takes these for devices, whatever the directory.
  static const std::set<std::string_view> reserved = {
      "con",  "prn",  "aux",  "nul",  "com1", "com2", "com3", "com4", "com5", "com6", "com7",
      "com8", "com9", "lpt1", "lpt2", "lpt3", "lpt4", "lpt5", "lpt6", "lpt7", "lpt8", "lpt9"};
  const auto is_letter_or_digit = [](char c) {
    return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9');
  };
  if (name.empty() || name.size() > 64 || !is_letter_or_digit(name.front())) return false;
  return std::ranges::all_of(
             name, [&](char c) { return is_letter_or_digit(c) || c == '_' || c == '-'; }) &&
         !reserved.contains(name);
}

std::string normal_server_url(std::string_view written) {
  std::string_view url = text::trim(written);
  while (url.ends_with('/')) url.remove_suffix(1);
  const std::optional<Url> parsed = Url::parse(url);
  if (!parsed) throw ConfigError("`{}` is not a URL", redact_config_echo(written));
  if (parsed->scheme != "http" && parsed->scheme != "https")
    throw ConfigError("`{}` is not an http:// or https:// URL with a host",
                      redact_config_echo(written));
  return std::string(url);
}

void check_server_root(std::string_view root) {
  if (root != "~" && !root.starts_with("~/") && !fs::path(root).is_absolute())
    throw ConfigError("root `{}` must be absolute or start with `~/`", root);
}

// --- Tokens --------------------------------------------------------------------------------------

fs::path server_token_path(const fs::path& data_dir, std::string_view name) {
  return data_dir / "auth-tokens" / name;
}

std::optional<std::string> read_server_token(const fs::path& data_dir, std::string_view name) {
  return files::read_trimmed(server_token_path(data_dir, name));
}

bool remove_server_token(const fs::path& data_dir, std::string_view name) {
  return in_context("cannot remove token",
                    [&] { return fs::remove(server_token_path(data_dir, name)); });
}

bool is_own_root_token(const fs::path& data_dir, std::string_view name,
                       const std::optional<fs::path>& bearer_token_file) {
  return bearer_token_file &&
         normalize(server_token_path(data_dir, name)) == normalize(*bearer_token_file);
}

bool has_server_tokens(const fs::path& data_dir, const std::optional<fs::path>& kept) {
  std::error_code missing;
  const fs::recursive_directory_iterator files(data_dir / "auth-tokens", missing);
  return std::any_of(begin(files), end(files), [&](const fs::directory_entry& entry) {
    return !entry.is_directory() && !(kept && is_same_file(entry.path(), *kept));
  });
}

void remove_server_tokens(const fs::path& data_dir, const std::optional<fs::path>& kept) {
  const fs::path directory = data_dir / "auth-tokens";
  if (!fs::exists(directory)) return;
  const bool any_stays = clear_directory(
      directory, [&](const fs::path& path) { return kept && is_same_file(path, *kept); });
  if (!any_stays) fs::remove(directory);
}

// --- Choosing ------------------------------------------------------------------------------------

const record::Names& names_of(ServerRefusal) {
  using enum ServerRefusal;
  static const record::Names names("ServerRefusal", {
      {invalid_profile_name, "rejected-invalid-profile-name"},
      {invalid_registry, "rejected-invalid-registry"},
      {unknown_profile, "rejected-unknown-profile"},
      {no_token, "rejected-no-token"},
      {roots_required, "rejected-roots-required"},
      {outside_roots, "rejected-outside-roots"},
      {unreadable_marker, "rejected-unreadable-marker"},
  });
  return names;
}

ServerChoice named_server(const fs::path& data_dir, std::string_view name) {
  return choose(data_dir, std::string(name));
}

std::optional<ServerChoice> server_for_directory(const fs::path& data_dir,
                                                 const fs::path& directory, const ProcessEnv& env) {
  if (env.flag("ORVANE_IGNORE_MARKER")) return std::nullopt;
  const std::optional<fs::path> home = env.home();
  const fs::path start = normalize(mounted_at(directory, env));
  const auto marker = marker::find(start, home, start.root_path(), [](const marker::File& file) {
    return !file.text || marker::value(*file.text, "server");
  });
  if (!marker) return std::nullopt;
  if (!marker->text) return RefusedServer{ServerRefusal::unreadable_marker, {}};
  const std::string name = *marker::value(*marker->text, "server");
  if (!is_server_profile_name(name)) return RefusedServer{ServerRefusal::invalid_profile_name, {}};
  return choose(data_dir, name, &marker->directory, home);
}

}  // namespace orvane::cli
