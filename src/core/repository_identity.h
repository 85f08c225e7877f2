// A repository has one name on every machine and in every checkout, "host/acme/api". By it a
// project is recognised wherever an agent works on it.
#pragma once

#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "base/record.h"

namespace orvane {

// How an identity was found, the most trustworthy way first.
enum class IdentitySource {
  declared,     // by the user, in the checkout's marker file
  manifest,     // by a manifest
  git_remote,   // from the address of a remote
  folder_name,  // nothing better was there
};
const record::Names& names_of(IdentitySource);

// How people see the identity of a remote: "acme/api" or "host/acme/api".
enum class IdentityStyle { path, host_path };
const record::Names& names_of(IdentityStyle);

struct RepositoryIdentity {
  std::string text;
  IdentitySource source;

  std::string shown(IdentityStyle style) const;

  // Names under which the project of a remote is found as well, on disk in `projects`: "acme-api",
  // and "api" as in earlier times. Empty for other sources.
  std::string canonical_name() const;
  std::string legacy_name() const;
  // For a project that needs a name of its own: "acme-api", from any source.
  std::string short_name() const;

  bool operator==(const RepositoryIdentity&) const = default;
};

// "host/acme/api" for https://host/Acme/API.git and git@host:acme/api.git; nothing for local paths.
std::optional<std::string> identity_of_remote(std::string_view url);

// What is known of a checkout. Blank texts count as absent.
struct IdentityClues {
  std::optional<std::string> declared{};
  std::optional<std::string> manifest{};
  std::optional<std::string> upstream_url{};
  std::optional<std::string> origin_url{};
  std::optional<std::string> folder_name{};
};
std::optional<RepositoryIdentity> choose_identity(const IdentityClues& clues);

// An identity that a request or a file brings along. Only declared ones and those of remotes are
// taken, and only in the form in which they are stored.
std::optional<RepositoryIdentity> accept_identity(std::string_view text, std::string_view source);

// --- Aliases ------------------------------------------------------------------------------------

// Other names under which a project was known, as its checkout's marker file declares them.
class AliasError : public std::runtime_error {
 public:
  AliasError()
      : std::runtime_error("invalid marker aliases: mend `aliases` in the checkout's .orvane.toml, or the [routes...] tables of"
                           " ~/.orvane.toml") {}
};
using Aliases = std::vector<std::string>;

// A JSON array, as requests carry it.
Aliases parse_aliases(std::string_view json);
// The same from the text of the marker file; nothing where it declares none.
std::optional<Aliases> aliases_in_marker(std::string_view marker);

}  // namespace orvane
