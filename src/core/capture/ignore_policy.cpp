/*
 * Turns the entries of an ignore list into places and answers whether a given place is covered by
 * one of them. Construction checks the list, the directory and the home first, then each entry,
 * and throws at the first fault, so a policy is never half built. The places are then compiled
 * into patterns, which later questions run through in the same order.
 */
#include "core/capture/ignore_policy.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/text.h"
#include "core/capture/place.h"

namespace orvane::capture {
namespace {

constexpr std::size_t most_entries = 128;
constexpr std::size_t longest_entry = 1024;  // characters

// What is wrong with the entry, or nothing.
std::string fault_of(std::string_view entry) {
  const auto is_parent = [](std::string_view name) { return name == ".."; };
  // Only the checks for ".." and drives read this copy, so "a\..\b" is refused like "a/../b".
  std::string slashes(entry);
  std::ranges::replace(slashes, '\\', '/');
  if (text::is_blank(entry)) return "is empty";
  if (text::count_code_points(entry) > longest_entry)
    return fmt::format("is longer than {} characters", longest_entry);
  // Has to come before the next check, which would also catch "${" but with a less exact message.
  if (entry.find("${") != entry.npos) return "contains a shell-style variable expansion (${...})";
  if (entry.find_first_of("!{}[]()|^$%") != entry.npos)
    return "contains an unsupported glob character (one of ! { } [ ] ( ) | ^ $ %)";
  if (entry.find("***") != entry.npos) return "contains three or more consecutive '*'";
  if (std::ranges::any_of(text::split(slashes, '/'), is_parent))
    return "contains a '..' path segment";
  if (entry.starts_with('~') && !entry.starts_with("~/"))
    return "starts with '~' but not '~/' (only home-relative '~/...' is supported)";
  // "C:foo" and "C:" fail as no slash stands at index 2, "1:/x" as its first character is no
  // letter. "C:/foo" passes.
  if (slashes.find(':') == 1 && (!is_on_windows(slashes) || slashes.find('/') != 2))
    return "is drive-relative (e.g. 'C:foo' without a path separator)";
  return {};
}

std::string place_of_entry(std::string_view entry, const std::string& directory,
                           const std::string& home) {
  // Always throws, so what follows a call can rely on the check; `places.front()` needs that.
  const auto refuse = [&](std::string_view why) {
    throw IgnorePathError(fmt::format("ignore_paths entry {} {}", text::quoted(entry), why));
  };
  if (const std::string fault = fault_of(entry); !fault.empty()) refuse(fault);
  if (entry.starts_with('/') && !entry.starts_with("//") && is_on_windows(directory))
    refuse(
        "is a POSIX absolute path in a Windows repository; spell it relative to the marker or with "
        "a drive (C:/...)");
  // "~/.aws" is read as "./.aws" from the home. Without the dot it would begin with a slash and
  // mean the root.
  const auto places = entry.starts_with("~/")
                          ? places_from(home, "." + std::string(entry.substr(1)))
                          : places_from(directory, entry);
  // Happens in a Windows checkout for a server without a share, such as "//server".
  if (places.empty()) refuse("could not be normalized into a path");
  return places.front();
}

}  // namespace

const record::Names& names_of(PolicyState) {
  using enum PolicyState;
  static const record::Names names(
      "PolicyState", {{inactive, "inactive"}, {active, "active"}, {invalid, "invalid"}});
  return names;
}

IgnorePolicy::IgnorePolicy(const std::vector<std::string>& entries, std::string_view directory,
                           std::string_view home)
    : state_(entries.empty() ? PolicyState::inactive : PolicyState::active) {
  if (entries.size() > most_entries)
    throw IgnorePathError(fmt::format("`ignore_paths` has more than {} entries", most_entries));
  const auto root = place_of(directory);
  if (!root) throw IgnorePathError("the repository path could not be normalized");
  // A missing home matters only if an entry needs it. After this check the empty fallback below is
  // never used to expand "~/".
  const auto home_place = place_of(home);
  if (!home_place && std::ranges::any_of(
                         entries, [](const std::string& entry) { return entry.starts_with("~/"); }))
    throw IgnorePathError(
        "a pattern starts with '~/' but no home directory is available to expand it");
  // In "/home/u/repo" the entry "/keys" adds "/keys" and "/home/u/repo/keys", while
  // "/home/u/repo/keys" adds only itself.
  for (const std::string& entry : entries) {
    places_.push_back(place_of_entry(entry, *root, home_place.value_or("")));
    // People know "/secret" from .gitignore, where it lies beside the file that says so.
    if (entry.starts_with('/') && !entry.starts_with("//") &&
        !places_.back().starts_with(*root + "/"))
      places_.push_back(place_of_entry("." + entry, *root, ""));
  }
  patterns_ = std::vector<PlacePattern>(places_.begin(), places_.end());
}

// All patterns draw on the same `steps_left`, and one that would need more than is left counts as
// a hit. A policy made from a state alone has no patterns and covers nothing, even if it is
// invalid, so callers must look at state() too.
bool IgnorePolicy::covers(std::string_view place, std::size_t& steps_left) const {
  return std::ranges::any_of(
      patterns_, [&](const PlacePattern& pattern) { return pattern.meets(place, steps_left); });
}

}  // namespace orvane::capture
