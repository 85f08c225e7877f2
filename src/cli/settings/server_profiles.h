// The servers that the command line knows by name:
//
//   <data>/servers.toml        [servers.work]
//                              url = "https://memory.example.com"
//                              roots = ["~/work"]
//   <data>/auth-tokens/work    the token for that server, and for no other
//
// A checkout below one of the roots may choose it, with `server = "work"` in its .orvane.toml.
#pragma once

#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "base/json.h"
#include "base/process_env.h"
#include "base/record.h"

namespace orvane::cli {

struct ServerProfile {
  std::string url;
  std::vector<std::string> roots;  // as written: absolute, "~" or "~/..."
};
using ServerProfiles = std::map<std::string, ServerProfile>;

std::filesystem::path server_profiles_path(const std::filesystem::path& data_dir);

// The text of servers.toml, empty when there is none. What is wrong with it is thrown as a
// ConfigError, here and below.
std::string read_server_profiles_text(const std::filesystem::path& data_dir);
// From the tables of such a text.
ServerProfiles parse_server_profiles(const json::Object& document);
ServerProfiles load_server_profiles(const std::filesystem::path& data_dir);  // both in one

// Names are also those of files.
bool is_server_profile_name(std::string_view name);
// The URL without blanks around it and without "/" at its end.
std::string normal_server_url(std::string_view url);
void check_server_root(std::string_view root);

// --- Tokens --------------------------------------------------------------------------------------

std::filesystem::path server_token_path(const std::filesystem::path& data_dir,
                                        std::string_view name);
std::optional<std::string> read_server_token(const std::filesystem::path& data_dir,
                                             std::string_view name);
// Returns whether there was one.
bool remove_server_token(const std::filesystem::path& data_dir, std::string_view name);
// Whether a server of that name would share the file of this server's own root token.
bool is_own_root_token(const std::filesystem::path& data_dir, std::string_view name,
                       const std::optional<std::filesystem::path>& bearer_token_file);
// All of them, but for the file `kept`.
bool has_server_tokens(const std::filesystem::path& data_dir,
                       const std::optional<std::filesystem::path>& kept);
void remove_server_tokens(const std::filesystem::path& data_dir,
                          const std::optional<std::filesystem::path>& kept);

// --- Choosing ------------------------------------------------------------------------------------

struct ChosenServer {
  std::string name;
  std::string url;
  std::string token;
};

enum class ServerRefusal {
  invalid_profile_name,
  invalid_registry,
  unknown_profile,
  no_token,
  roots_required,
  outside_roots,
  unreadable_marker,
};
// "rejected-no-token"
const record::Names& names_of(ServerRefusal);

struct RefusedServer {
  ServerRefusal reason;
  std::string name;  // empty when the checkout names no valid one

  std::string shown_name() const { return name.empty() ? "(unreadable marker)" : "`" + name + "`"; }
};

using ServerChoice = std::variant<ChosenServer, RefusedServer>;

// The server of that name, whatever its roots.
ServerChoice named_server(const std::filesystem::path& data_dir, std::string_view name);

// What the checkout around the directory has chosen, or nothing when it leaves the choice to
// others, or nobody is to ask it (ORVANE_IGNORE_MARKER).
std::optional<ServerChoice> server_for_directory(const std::filesystem::path& data_dir,
                                                 const std::filesystem::path& directory,
                                                 const ProcessEnv& env);

}  // namespace orvane::cli
