/*
 * Brings the many spellings of a path into one form that can be compared. Paths with a drive or a
 * server first lose their device prefix and must show a complete root; the rest start at the given
 * directory or at its root. All of them end in a walk that takes the names one by one and resolves
 * "." and "..". For a place with wildcards, the last function tells where a search on disk has to
 * begin.
 */
#include "core/capture/place.h"

#include <algorithm>

#include "base/text.h"

namespace orvane::capture {
namespace {

constexpr std::size_t longest_path = 4096;  // of Linux

bool has_drive(std::string_view path) {
  // Setting bit 0x20 turns "A" to "Z" into "a" to "z" and brings no other character into that
  // range.
  return path.size() > 1 && path[1] == ':' && (path[0] | 0x20) >= 'a' && (path[0] | 0x20) <= 'z';
}

bool starts_with_ignoring_case(std::string_view text, std::string_view beginning) {
  return text::equal_ignoring_ascii_case(text.substr(0, beginning.size()), beginning);
}

// How much of the place is "", "c:" or "//server/share".
std::size_t root_size(std::string_view place) {
  if (has_drive(place)) return 2;
  if (!place.starts_with("//")) return 0;
  // In "//server/share/a" the slash behind the share is at 14, so the root is "//server/share".
  // The text must have a share, which place_on_windows checks before it asks.
  return std::min(place.find('/', place.find('/', 2) + 1), place.size());
}

// Windows opens "notes.txt:stream" and "notes.txt. " as "notes.txt".
std::string_view name_on_windows(std::string_view name) {
  // Trimming dots would make ".." empty, and the step up would be lost. Names with wildcards are
  // kept whole.
  if (name == ".." || name.find_first_of("()?[]{}|*") != name.npos) return name;
  name = name.substr(0, name.find(':'));
  return name.substr(0, name.find_last_not_of(". ") + 1);  // npos + 1 is 0
}

// Goes from place to place, name by name, and never above the root.
class Walk {
 public:
  explicit Walk(std::string_view start)
      : place_(start), root_(root_size(start)), is_on_windows_(is_on_windows(start)) {
    // While walking, a place has no slash at its end, so "/" is held as "" and "c:/" as "c:".
    // along() puts it back.
    if (place_.ends_with('/')) place_.pop_back();
  }

  // Moves the result out, so a Walk serves for one path only.
  std::string along(std::string_view path) && {
    while (!path.empty()) {
      // A backslash separates names on every system: "/a\b" becomes "/a/b".
      const std::size_t end = std::min(path.find_first_of("/\\"), path.size());
      enter(path.substr(0, end));
      path.remove_prefix(std::min(end + 1, path.size()));
    }
    if (is_on_windows_) place_ = text::ascii_lower(place_);
    if (place_.empty() || (place_.size() == 2 && is_on_windows_)) place_ += '/';
    return std::move(place_);
  }

 private:
  void enter(std::string_view name) {
    if (is_on_windows_) name = name_on_windows(name);
    if (name.empty() || name == ".") return;
    if (name == "..") return leave();
    if (const std::size_t at = name.rfind(unknown_text); at != name.npos) {
      place_.resize(root_);  // it may hold "/../.."
      place_.append("/**").append(name.substr(at + 1));
      return;
    }
    place_.append(1, '/').append(name);
    // Links to wherever a process works.
    if (place_.starts_with("/proc/") && (name == "cwd" || name == "root")) place_ = "/**";
  }

  void leave() {
    const bool any_depth = place_.find("**", place_.rfind('/') + 1) != place_.npos;
    drop_name();
    if (!any_depth) return;
    drop_name();  // "**" may have been no name at all
    place_ += "/**";
  }
  void drop_name() {
    // At the root ".." has no effect.
    if (place_.size() > root_) place_.resize(place_.rfind('/'));
  }

  std::string place_;
  const std::size_t root_;
  const bool is_on_windows_;
};

// "C:/x" for "//?/C:/x" and "//localhost/c$/x"; nothing for devices that are no disks.
std::string without_device(std::string path) {
  for (const std::string_view device : {"//?/", "//./", "/?\?/"}) {
    if (!path.starts_with(device)) continue;
    path.erase(0, device.size());
    // "UNC/server/share" becomes "//server/share".
    if (starts_with_ignoring_case(path, "UNC/"))
      path.replace(0, 3, "/");
    else if (!has_drive(path))
      return {};
    break;
  }
  for (const std::string_view host : {"//localhost/", "//127.0.0.1/"}) {
    if (!starts_with_ignoring_case(path, host)) continue;
    // The added slash lets a bare "c$" match as well. "c$/x" becomes "c:/x/", and the walk skips
    // the empty name at the end.
    const std::string share = path.substr(host.size()) + '/';
    if (share.find("$/") == 1) return share[0] + (":" + share.substr(2));
  }
  return path;
}

// "C:/x" for "/c/x", "/cygdrive/c/x" and "/mnt/c/x", as Unix shells on Windows have it.
std::string drive_of_unix_shell(std::string_view path) {
  if (starts_with_ignoring_case(path, "/cygdrive/")) path.remove_prefix(9);
  if (path.starts_with("/mnt/")) path.remove_prefix(4);
  if (path.size() < 2 || (path.size() > 2 && path[2] != '/')) return {};
  return path[1] + (":/" + std::string(path.substr(2)));
}

std::string with_slashes(std::string_view path) {
  std::string result(path);
  std::ranges::replace(result, '\\', '/');
  return result;
}

// Of a path that begins with a drive or a server.
std::optional<std::string> place_on_windows(std::string path) {
  path = without_device(std::move(path));
  if (has_drive(path)) {
    // "C:notes.txt" depends on the current folder of that drive.
    if (path.size() > 2 && path[2] != '/') return std::nullopt;
  } else {
    const std::size_t share = path.find('/', 2);
    if (!path.starts_with("//") || share == path.npos || share + 1 == path.size())
      return std::nullopt;
  }
  // Starting from the root keeps ".." from climbing out of it: "C:/../x" is "c:/x".
  const std::size_t root = root_size(path);
  return Walk(std::string_view(path).substr(0, root)).along(std::string_view(path).substr(root));
}

}  // namespace

bool is_on_windows(std::string_view place) {
  return has_drive(place) || place.starts_with("//");
}

std::optional<std::string> place_of(std::string_view path) {
  // Two leading slashes mean a server here, so "//etc" gives nothing, while places_from reads it
  // as "/etc" from a Unix directory.
  if (std::string slashes = with_slashes(path); is_on_windows(slashes))
    return place_on_windows(std::move(slashes));
  return path.starts_with('/') ? std::optional(Walk("").along(path)) : std::nullopt;
}

std::vector<std::string> places_from(std::string_view directory, std::string_view path) {
  if (text::is_blank(path) || path.size() > longest_path) return {};
  if (!is_on_windows(directory))
    return {path.starts_with('/') ? Walk("").along(path) : Walk(directory).along(path)};

  // Runs before the slashes are unified, hence both spellings.
  for (const std::string_view provider : {"microsoft.powershell.core\\filesystem::",
                                          "microsoft.powershell.core/filesystem::", "filesystem::"})
    if (starts_with_ignoring_case(path, provider)) path.remove_prefix(provider.size());

  std::vector<std::string> places;
  const std::string slashes = with_slashes(path);
  if (is_on_windows(slashes) || slashes.starts_with("/?\?/")) {
    if (auto place = place_on_windows(slashes)) places.push_back(std::move(*place));
  } else if (!slashes.starts_with('/')) {
    places.push_back(Walk(directory).along(slashes));
  } else {
    // From "d:/r", "/c/notes" gives "c:/notes" and "d:/c/notes". With backslashes only the second
    // reading applies.
    if (path.starts_with('/'))
      if (auto place = place_on_windows(drive_of_unix_shell(path))) places.push_back(*place);
    places.push_back(Walk(directory.substr(0, root_size(directory))).along(slashes));
  }
  return places;
}

PlaceSearch search_for(std::string_view place) {
  const std::size_t wildcard = place.find_first_of("*?");
  if (wildcard == place.npos) return {.folder = place, .names = {}};
  const std::size_t slash = place.rfind('/', wildcard);
  const bool is_root = slash == root_size(place);
  return {.folder = place.substr(0, slash + (is_root ? 1 : 0)),
          .names = text::split(place.substr(slash + 1), '/')};
}

}  // namespace orvane::capture
