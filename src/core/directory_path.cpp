/*
 * Compares directories as texts, without asking the file system, so links are not resolved.
 * `with_plain_slashes` evens out the slashes, `directory_key` builds on it to even out case, and
 * the comparisons in `is_home` and `is_within` use such keys.
 */
#include "core/directory_path.h"

#include <algorithm>
#include <array>

#include "base/text.h"

namespace orvane {

std::string with_plain_slashes(std::string_view directory) {
  std::string path(directory);
  std::ranges::replace(path, '\\', '/');
  while (path.size() > 1 && path.ends_with('/')) path.pop_back();
  return path;
}

std::string directory_key(std::string_view directory) {
  const std::string path = with_plain_slashes(directory);
  if (path.empty()) return "/";
  const char first = text::ascii_lower(path.substr(0, 1)).front();
  const bool has_drive = path.size() > 1 && path[1] == ':' && first >= 'a' && first <= 'z';
  // Drives and network shares ignore case: "C:\Work" becomes "c:/work", but "/Home/Me" stays as it
  // is.
  return has_drive || path.starts_with("//") ? text::ascii_lower(path) : path;
}

bool is_plain_directory(std::string_view directory) {
  const std::string path = with_plain_slashes(directory);
  return path.size() > 1 &&
         std::ranges::none_of(text::split(path, '/'), [](std::string_view segment) {
           return segment == "." || segment == "..";
         });
}

bool is_home(std::string_view directory) {
  constexpr std::array<std::string_view, 6> holders = {"/home", "/var/home", "/export/home", "/Users", "c:/users", "/root"};
  const std::string key = directory_key(directory);
  // "/home/me" is a home because "/home" is above it; "/home/me/src" is none. "/root" is itself a
  // home, so what lies in it does not count.
  const std::string_view above = std::string_view(key).substr(0, key.rfind('/'));
  return std::ranges::count(holders, key) > 0 || (above != "/root" && std::ranges::count(holders, above) > 0);
}

bool is_within(std::string_view path, std::string_view directory) {
  const std::string inner = directory_key(path);
  std::string outer = directory_key(directory);
  if (inner == outer) return true;
  // The slash makes whole names count: "/srv/application" does not begin with "/srv/app/". The
  // root already ends with one.
  if (outer != "/") outer += '/';
  return inner.starts_with(outer);
}

}  // namespace orvane
