#include "core/repository_identity.h"

#include <fmt/ranges.h>

#include <algorithm>
#include <span>

#include "base/json.h"
#include "base/text.h"
#include "core/project_names.h"

namespace orvane {
namespace {

constexpr std::size_t most_aliases = 16;
constexpr std::size_t longest_alias = 128;
// Room for as many of the longest aliases, with their quotes and commas.
constexpr std::size_t longest_alias_list = 2146;
constexpr std::size_t longest_identity = 512;

std::vector<std::string_view> segments_of(std::string_view path) {
  std::vector<std::string_view> segments = text::split(path, '/');
  std::erase(segments, "");
  return segments;
}

std::string joined_slug(std::span<const std::string_view> segments) {
  return project_names::slug(fmt::format("{}", fmt::join(segments, "-")));
}

std::string_view without_trailing_slashes(std::string_view path) {
  while (path.ends_with('/')) path.remove_suffix(1);
  return path;
}

struct Remote {
  std::string_view host;
  std::string_view path;
};

// https://user@host:8443/acme/api
Remote split_url(std::string_view rest) {
  const std::size_t slash = rest.find('/');
  if (slash == rest.npos) return {};
  std::string_view host = rest.substr(0, slash);
  const std::size_t colon = host.rfind(':');
  if (colon != host.npos && host.find_first_not_of("0123456789", colon + 1) == host.npos)
    host = host.substr(0, colon);
  return {host, rest.substr(slash + 1)};
}

// host:acme/api, unless it is a path of this machine: /srv/a:b, C:/work
Remote split_scp_form(std::string_view rest) {
  const std::size_t colon = rest.find(':');
  if (colon == rest.npos || rest.find('/') < colon || colon < 2) return {};
  const std::string_view path = rest.substr(colon + 1);
  if (path.find('\\') != path.npos) return {};
  return {rest.substr(0, colon), path};
}

bool is_alias(std::string_view text) {
  const auto is_letter_or_digit = [](char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9');
  };
  return !text.empty() && text.size() <= longest_alias && is_letter_or_digit(text.front()) &&
         std::ranges::all_of(text, [&](char c) {
           return is_letter_or_digit(c) || c == '-' || c == '.' || c == '_';
         });
}

}  // namespace

const record::Names& names_of(IdentitySource) {
  using enum IdentitySource;
  static const record::Names names("IdentitySource", {{declared, "explicit"},
                                                      {manifest, "manifest"},
                                                      {git_remote, "git_remote"},
                                                      {folder_name, "folder_name"}});
  return names;
}

const record::Names& names_of(IdentityStyle) {
  using enum IdentityStyle;
  static const record::Names names("IdentityStyle", {{path, "path"}, {host_path, "host_path"}});
  return names;
}

// --- Identities ----------------------------------------------------------------------------------

std::string RepositoryIdentity::shown(IdentityStyle style) const {
  const std::size_t slash = text.find('/');
  const bool has_host =
      source == IdentitySource::git_remote && slash + 1 < text.size() && slash != text.npos;
  return has_host && style == IdentityStyle::path ? text.substr(slash + 1) : text;
}

std::string RepositoryIdentity::canonical_name() const {
  if (source != IdentitySource::git_remote) return {};
  return joined_slug(segments_of(shown(IdentityStyle::path)));
}

std::string RepositoryIdentity::legacy_name() const {
  if (source != IdentitySource::git_remote) return {};
  const auto segments = segments_of(text);
  return project_names::slug(segments.empty() ? "" : segments.back());
}

std::string RepositoryIdentity::short_name() const {
  const auto segments = segments_of(text);
  return joined_slug(std::span(segments).last(std::min<std::size_t>(segments.size(), 2)));
}

std::optional<std::string> identity_of_remote(std::string_view url) {
  std::string_view rest = text::trim(url);
  const std::size_t scheme = rest.find("://");
  const bool has_scheme = scheme != rest.npos;
  if (has_scheme) {
    if (text::equal_ignoring_ascii_case(rest.substr(0, scheme), "file")) return std::nullopt;
    rest.remove_prefix(scheme + 3);
  }
  const std::size_t user_end = rest.substr(0, rest.find('/')).rfind('@');
  if (user_end != rest.npos) rest.remove_prefix(user_end + 1);

  const Remote remote = has_scheme ? split_url(rest) : split_scp_form(rest);
  if (remote.host.empty() || remote.path.empty()) return std::nullopt;
  const std::string lower = text::lower(fmt::format("{}/{}", remote.host, remote.path));
  std::string_view name = without_trailing_slashes(lower);
  if (name.ends_with(".git")) name = without_trailing_slashes(name.substr(0, name.size() - 4));
  const auto segments = segments_of(name);
  if (segments.size() < 2) return std::nullopt;
  return fmt::format("{}", fmt::join(segments, "/"));
}

std::optional<RepositoryIdentity> choose_identity(const IdentityClues& clues) {
  const auto lower = [](const std::optional<std::string>& text) {
    return text ? text::lower(text::trim(*text)) : std::string();
  };
  if (auto text = lower(clues.declared); !text.empty()) return {{text, IdentitySource::declared}};
  if (auto text = lower(clues.manifest); !text.empty()) return {{text, IdentitySource::manifest}};
  for (const auto& url : {clues.upstream_url, clues.origin_url}) {
    if (const auto text = identity_of_remote(url.value_or("")))
      return {{*text, IdentitySource::git_remote}};
  }
  if (auto text = lower(clues.folder_name); !text.empty())
    return {{text, IdentitySource::folder_name}};
  return std::nullopt;
}

std::optional<RepositoryIdentity> accept_identity(std::string_view given,
                                                  std::string_view source_name) {
  const auto source = record::find<IdentitySource>(text::trim(source_name));
  const std::string_view text = text::trim(given);
  if (source != IdentitySource::declared && source != IdentitySource::git_remote)
    return std::nullopt;
  if (text.empty() || text.size() > longest_identity || text::lower(text) != text)
    return std::nullopt;
  const auto has = [text](bool (*property)(char32_t)) {
    for (std::string_view rest = text; !rest.empty();)
      if (property(text::next_code_point(rest))) return true;
    return false;
  };
  if (has(text::is_control)) return std::nullopt;
  if (source == IdentitySource::git_remote) {
    const auto segments = text::split(text, '/');
    if (segments.size() < 2 || std::ranges::count(segments, "") > 0 || has(text::is_white_space))
      return std::nullopt;
  }
  return {{std::string(text), *source}};
}

// --- Aliases -------------------------------------------------------------------------------------

Aliases parse_aliases(std::string_view json) {
  // Without escapes the marker's readers in shell scripts see the same names.
  if (json.size() > longest_alias_list || json.find('\\') != json.npos) throw AliasError();
  std::vector<std::string> listed;
  try {
    listed = record::from_json<std::vector<std::string>>(json::parse(json));
  } catch (const json::ParseError&) {
    throw AliasError();
  } catch (const record::Error&) {
    throw AliasError();
  }
  if (listed.size() > most_aliases) throw AliasError();
  Aliases aliases;
  for (const std::string& text : listed) {
    const std::string_view alias = text::trim(text);
    if (!is_alias(alias)) throw AliasError();
    if (std::ranges::count(aliases, alias) == 0) aliases.emplace_back(alias);
  }
  return aliases;
}

// By lines, as the agents' own hooks read it: a marker must mean the same to all of them.
std::optional<Aliases> aliases_in_marker(std::string_view marker) {
  std::optional<Aliases> aliases;
  bool in_table = false;
  for (std::string_view line : text::split(marker, '\n')) {
    while (line.starts_with("\xEF\xBB\xBF")) line.remove_prefix(3);
    line = text::trim(line);
    if (line.starts_with('[')) in_table = true;
    const std::size_t equals = line.find('=');
    if (equals == line.npos || text::trim(line.substr(0, equals)) != "aliases") continue;
    if (in_table || aliases) throw AliasError();
    aliases = parse_aliases(text::trim(line.substr(equals + 1)));
  }
  return aliases;
}

}  // namespace orvane
