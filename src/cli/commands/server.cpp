/*
 * Manages the profiles of servers that the command line knows, with a group of three commands:
 * add, list and remove. Profiles stand in servers.toml in the data directory, while tokens are
 * stored apart under the profile's name, so either can exist without the other. add and remove
 * check the name first, edit the parsed document and write its text back; list only reads.
 */
#include "cli/commands/server.h"

#include <algorithm>
#include <filesystem>
#include <fmt/format.h>
#include <fmt/ranges.h>
#include <optional>
#include <string>
#include <vector>

#include "base/error.h"
#include "base/files.h"
#include "base/terminal.h"
#include "base/text.h"
#include "base/toml_document.h"
#include "cli/line/invocation.h"
#include "cli/settings/config.h"
#include "cli/settings/server_profiles.h"
#include "core/sanitize.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;

struct AddArgs {
  std::string name;
  std::string url;
  std::vector<std::string> roots;
  std::optional<std::string> auth_token;
  bool auth_token_stdin = false;
};

struct ListArgs {
  bool json = false;
};

struct RemoveArgs {
  std::string name;
};

void check_name(const std::string& name, const Config& config) {
  if (!is_server_profile_name(name)) {
    throw ConfigError(
        "`{}` is not a valid profile name: use 1-64 lowercase letters, digits, `-` or `_`, "
        "starting with a letter or digit",
        name);
  }
  // The name also picks the token's file in the data directory. One that leads to this server's
  // own root token would let `add` overwrite that file and `remove` delete it.
  if (is_own_root_token(config.data_dir, name, config.auth.bearer_token_file)) {
    throw ConfigError(
        "`{}` names this server's own root bearer token file ([auth].bearer_token_file); "
        "choose another profile name",
        name);
  }
}

// Both callers open the document before they change anything, so text that doesn't parse leaves
// the file and the tokens as they are.
toml::Document open_profiles(const fs::path& data_dir) {
  const std::string text = read_server_profiles_text(data_dir);
  return in_context("servers.toml is not valid TOML", [&] { return toml::Document(text); });
}

void save(const fs::path& path, std::string_view text) {
  in_context("cannot write " + display_path(path), [&] { files::replace(path, text); });
}

// An empty result means that no token was given, and a blank --auth-token counts as that. Blank
// standard input is an error instead, because the flag promised a token. Surrounding space goes: "
// abc " becomes "abc".
std::string given_token(const AddArgs& args, const Localizer& localizer) {
  if (!args.auth_token_stdin) return std::string(text::trim(args.auth_token.value_or("")));
  const std::string token =
      read_secret(localizer.text("cli-server-token-prompt", {{"name", args.name}}) + " ");
  if (text::is_blank(token))
    throw ConfigError("--auth-token-stdin was given but stdin had no token");
  return std::string(text::trim(token));
}

int add(const AddArgs& args, Invocation& invocation) {
  const fs::path& data_dir = invocation.config.data_dir;
  check_name(args.name, invocation.config);
  // Brought into normal form first, since it is compared with the stored address below.
  const std::string url = normal_server_url(args.url);
  std::ranges::for_each(args.roots, check_server_root);

  toml::Document document = open_profiles(data_dir);
  const ServerProfiles old_profiles = parse_server_profiles(document.values());
  const auto old = old_profiles.find(args.name);
  const bool is_new = old == old_profiles.end();
  // Read before the first change, so that a missing token on standard input fails with nothing
  // touched.
  const std::string token = given_token(args, invocation.localizer);

  // A token belongs to the address for which it was stored. One may be left over even without a
  // profile, when somebody has taken that out of the file.
  const bool is_elsewhere = is_new || old->second.url != url;
  // The removal runs only if the address is new or different; with the same address the stored
  // token stays. It comes before the profile is saved: should that fail, a token is missing, but
  // the old one never stands beside the new address.
  const bool had_token = is_elsewhere && remove_server_token(data_dir, args.name);

  // Key by key: comments between them stay.
  document.set({"servers", args.name, "url"}, json::Value(url));
  // Without --root the stored roots stay as they are, and the user is told so below.
  if (!args.roots.empty())
    document.set({"servers", args.name, "roots"}, record::to_json(args.roots));
  save(server_profiles_path(data_dir), document.text());
  if (!token.empty()) save(server_token_path(data_dir, args.name), token);

  invocation.say("cli-server-registered", {{"name", args.name}});
  if (args.roots.empty() && !is_new && !old->second.roots.empty())
    invocation.say("cli-server-kept-roots", {{"name", args.name}});
  // Said only if the old token went and no new one took its place.
  if (had_token && token.empty())
    invocation.say(is_new ? "cli-server-removed-leftover-token" : "cli-server-removed-token");
  // Looks at what is stored, not at `token`: an earlier token may have been kept for the same
  // address.
  if (!read_server_token(data_dir, args.name))
    invocation.say("cli-server-no-token", {{"name", args.name}});

  // Parsed again from the edited document, as old_profiles doesn't have the change.
  const ServerProfiles profiles = parse_server_profiles(document.values());
  // Views of the keys in `profiles`, which has to live until they are joined.
  std::vector<std::string_view> without_roots;
  for (const auto& [name, profile] : profiles)
    if (profile.roots.empty()) without_roots.push_back(name);
  // A single profile needs no roots. With two, of which one has none, that one is named.
  if (profiles.size() > 1 && !without_roots.empty())
    invocation.say("cli-server-roots-needed",
                   {{"names", fmt::to_string(fmt::join(without_roots, ", "))}});
  return 0;
}

int list(const ListArgs& args, Invocation& invocation) {
  const fs::path& data_dir = invocation.config.data_dir;
  const Localizer& localizer = invocation.localizer;
  const ServerProfiles profiles = load_server_profiles(data_dir);
  // With --json an empty list is an answer in itself, and a sentence would spoil the output.
  if (profiles.empty() && !args.json) invocation.say("cli-server-none");

  json::Array all;
  std::string text;
  for (const auto& [name, profile] : profiles) {
    // Redacted before the two formats part, so that it holds for both.
    const std::string url = redact_config_echo(profile.url);
    // The output tells only whether there is a token, never the token itself.
    const std::string_view token = read_server_token(data_dir, name) ? "stored" : "missing";
    if (args.json) {
      all.push_back({{"name", name},
                     {"url", url},
                     {"roots", record::to_json(profile.roots)},
                     {"token", token}});
      continue;
    }
    const std::string roots = profile.roots.empty()
                                  ? localizer.text("cli-server-any-root")
                                  : fmt::to_string(fmt::join(profile.roots, ", "));
    // The last key is put together from the state: `cli-server-token-stored` or
    // `cli-server-token-missing`. A new state needs a text of its own.
    text += fmt::format("{}\n  url:   {}\n  roots: {}\n  token: {}\n", name,
                        terminal_safe_line(url), terminal_safe_line(roots),
                        localizer.text(fmt::format("cli-server-token-{}", token)));
  }
  write_stdout(args.json ? json::write_pretty(all) + "\n" : text);
  return 0;
}

int remove(const RemoveArgs& args, Invocation& invocation) {
  const fs::path& data_dir = invocation.config.data_dir;
  check_name(args.name, invocation.config);
  toml::Document document = open_profiles(data_dir);
  const bool had_profile = document.remove({"servers", args.name});
  if (had_profile) save(server_profiles_path(data_dir), document.text());
  // Done even if there was no profile, so that a leftover token can be removed by name.
  const bool had_token = remove_server_token(data_dir, args.name);
  // An unknown name is reported but isn't an error: the exit code is 0 either way.
  invocation.say(had_profile || had_token ? "cli-server-removed" : "cli-server-unknown",
                 {{"name", args.name}});
  return 0;
}

}  // namespace

Command server_command() {
  // Log lines would only stand between the answers.
  constexpr auto prepared = Preparation::configuration;
  // `url` is required even for a profile that exists, since `add` also serves to change one.
  return Command::group(
      "server",
      {
          Command::of<AddArgs>(
              "add", add,
              {
                  positional<&AddArgs::name>("name").required(),
                  option<&AddArgs::url>("url").required(),
                  option<&AddArgs::roots>("root"),
                  option<&AddArgs::auth_token>("auth_token").excludes({"auth_token_stdin"}).secret(),
                  flag<&AddArgs::auth_token_stdin>("auth_token_stdin"),
              })
              .needs(prepared),
          Command::of<ListArgs>("list", list, {flag<&ListArgs::json>("json")}).needs(prepared),
          Command::of<RemoveArgs>("remove", remove,
                                  {positional<&RemoveArgs::name>("name").required()})
              .needs(prepared),
      });
}

}  // namespace orvane::cli
