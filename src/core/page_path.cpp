/*
 * Judges and builds the paths of pages from their text alone, without looking at a file system.
 * The checks whose names end in `fault` return the reason as text, or nothing where the path
 * passes; `fault` chains them and reports the first. Other functions make a usable path from a
 * proposed one, or read from a path which session or person it belongs to. A path is split at "/",
 * and `fault_of` and `usable` deal with one name at a time. Nothing here keeps state.
 */
#include "core/page_path.h"

#include <algorithm>
#include <cctype>
#include <fmt/format.h>

#include "base/text.h"

namespace orvane::page_path {
namespace {

constexpr std::size_t longest_name = 255;
constexpr std::string_view forbidden = "\"*:<>?|";

// Windows opens the device whatever ending the name has.
bool is_device(std::string_view stem) {
  constexpr std::string_view devices[] = {"con", "prn", "aux", "nul", "conin$", "conout$"};
  constexpr std::string_view numbers[] = {"1", "2", "3", "4", "5", "6",
                                          "7", "8", "9", "¹", "²", "³"};
  // Blanks behind the stem are dropped, so "con .md" is a device too.
  const std::string name = text::ascii_lower(stem.substr(0, stem.find_last_not_of(' ') + 1));
  // What follows must be one number alone: "com1" matches, "com" and "com10" do not.
  if (name.starts_with("com") || name.starts_with("lpt"))
    return std::ranges::count(numbers, std::string_view(name).substr(3)) > 0;
  return std::ranges::count(devices, name) > 0;
}

// Characters that the file systems of macOS ignore in names: ".g<U+200C>it" is ".git" there.
bool is_ignored_in_names(char32_t c) {
  return (c >= 0x200C && c <= 0x200F) || (c >= 0x202A && c <= 0x202E) ||
         (c >= 0x206A && c <= 0x206F) || c == 0xFEFF;
}

bool is_reserved_by_git(std::string_view name) {
  constexpr std::string_view reserved[] = {".git", "git~1", "git~2", "git~3", "git~4"};
  std::string seen;
  while (!name.empty())
    if (const char32_t c = text::next_code_point(name); !is_ignored_in_names(c))
      text::append_code_point(seen, c);
  return std::ranges::count(reserved, text::ascii_lower(seen)) > 0;
}

bool is_hidden(std::string_view name) {
  return name.starts_with('.');
}

// Each text continues the sentence begun in `name_fault`. The order picks the reason: ".git" would
// also be caught as hidden, but gets the more exact one.
std::optional<std::string> fault_of(std::string_view name) {
  if (name.size() > longest_name)
    return fmt::format("is {} bytes long; Linux filesystems refuse a name over {} bytes",
                       name.size(), longest_name);
  if (const auto at = name.find_first_of(forbidden); at != name.npos)
    return fmt::format("contains '{}', which Windows refuses in a filename", name[at]);
  // Where `char` is signed, the bytes of non-ASCII characters are negative; without `c >= 0` they
  // would count as control characters.
  if (const auto control = std::ranges::find_if(name, [](char c) { return c >= 0 && c < ' '; });
      control != name.end())
    return fmt::format("contains control character U+{:04X}, which is not a legal filename byte",
                       static_cast<int>(*control));
  if (name.ends_with('.') || name.ends_with(' '))
    return "ends with a dot or space, which Windows strips on create";
  if (const std::string_view stem = name.substr(0, name.find('.')); is_device(stem))
    return fmt::format(
        "uses the reserved DOS device name {}; Windows resolves it to a device, not a file",
        text::quoted(stem));
  if (is_reserved_by_git(name))
    return "is reserved by Git for repository metadata and refused in tree entries";
  if (name.starts_with(temporary_prefix) || name.starts_with(deleted_prefix))
    return "carries one of the engine's staging prefixes, which the watcher and the checkpoint "
           "ignore";
  if (text::ascii_lower(name) == manifest)
    return "is the manifest that the server writes into each directory; choose another name";
  if (is_hidden(name)) return "is hidden, and the wiki leaves hidden files to other programs";
  return std::nullopt;
}

std::string usable(std::string_view proposed) {
  std::string name(proposed);
  for (char& c : name)
    if ((c >= 0 && c < ' ') || forbidden.find(c) != forbidden.npos || c == '\\') c = '-';
  // One of dots alone leads elsewhere, and stays to be refused.
  if (const auto last = name.find_last_not_of(". "); last != name.npos) name.resize(last + 1);
  // Dots and blanks are cut off before this, so "con." becomes "con" and then "con-"; "con.md"
  // becomes "con-.md". A hidden or overlong name stays, for `fault` to refuse.
  const std::size_t stem = std::min(name.find('.'), name.size());
  if (is_device(std::string_view(name).substr(0, stem))) name.insert(stem, "-");
  return name;
}

// What lies in a folder of this name ("sessions/"), wherever that is.
std::optional<std::string_view> below(std::string_view folder, std::string_view path) {
  for (std::size_t at = path.find(folder); at != path.npos; at = path.find(folder, at + 1))
    if (at == 0 || path[at - 1] == '/') return path.substr(at + folder.size());
  return std::nullopt;
}

constexpr std::string_view sessions = "sessions/";

// Also "_slots 2", "Copy of _slots" and "_Slots": copies that programs and people leave belong to the same person.
bool holds_slots(std::string_view folder) {
  const std::string_view name = slots.substr(0, slots.size() - 1);
  const std::string lower = text::ascii_lower(folder);
  // For npos `end` wraps round, but the test of `at` comes before its use. In "Copy of _slots"
  // `at` is 8, behind a blank, and `end` is 14, the length, so it holds.
  const std::size_t at = lower.find(name), end = at + name.size();
  return at != lower.npos && (at == 0 || lower[at - 1] == ' ') &&
         (end == lower.size() || !std::isalnum(static_cast<unsigned char>(lower[end])));
}

// The directory of the person to whom the slot belongs; empty for shared ones and all other pages.
std::string_view slot_owner(std::string_view path) {
  const auto names = text::split(path, '/');
  const auto folder = std::ranges::find_if(names, holds_slots);
  // A person's slot needs a name below the directory: "_slots/u1/x.md" gives "u1", while
  // "_slots/x.md" is shared. With no such folder the difference is 0. The result points into
  // `path`.
  return names.end() - folder > 2 && !names.back().empty() ? folder[1] : std::string_view();
}

}  // namespace

std::optional<std::string> form_fault(std::string_view path) {
  // Comes first, since a check below reads `path[0]`.
  if (path.empty()) return "empty path";
  if (path.starts_with('/')) return fmt::format("leading slash: {}", path);
  if (std::isalpha(static_cast<unsigned char>(path[0])) && path.substr(1).starts_with(":/"))
    return fmt::format("windows drive prefix in {}", path);
  if (path.find('\\') != path.npos) return fmt::format("backslash separator in {}", path);
  const auto names = text::split(path, '/');
  if (names[0] == "." || std::ranges::count(names, "..") > 0)
    return fmt::format("dot segment in {}", path);
  if (std::ranges::count(names, "") + std::ranges::count(names, ".") > 0 ||
      path.find('\0') != path.npos)
    return fmt::format("invalid segment in {}", path);
  return std::nullopt;
}

std::optional<std::string> name_fault(std::string_view path) {
  const auto names = text::split(path, '/');
  const auto fault_in = [&](std::string_view name, std::string_view fault) {
    return fmt::format("page path {}: component {} {}", text::quoted(path), text::quoted(name),
                       fault);
  };
  for (const std::string_view name : names)
    if (const auto fault = fault_of(name)) return fault_in(name, *fault);
  if (names.front() == proposals)
    return fault_in(proposals, "holds texts that wait for a decision");
  return std::nullopt;
}

std::optional<std::string> length_fault(std::string_view path) {
  if (path.size() > longest)
    return fmt::format("a path of {} bytes; one may have {}", path.size(), longest);
  if (const auto names = 1 + std::ranges::count(path, '/'); names > most_names)
    return fmt::format("a path of {} names; one may have {}", names, most_names);
  return std::nullopt;
}

std::optional<std::string> fault(std::string_view path) {
  // Length first, so that the other checks split paths of limited size.
  auto fault = length_fault(path);
  if (!fault) fault = form_fault(path);
  if (!fault) fault = name_fault(path);
  if (!fault && !is_page(path))
    fault = fmt::format("{} does not end in .md, as all pages do", path);
  return fault;
}

// Less strict than `fault`: "a?.md" is a page here, though `fault` refuses it. The ending must be
// in small letters, while the manifest is recognised in any case.
bool is_page(std::string_view path) {
  if (!text::is_valid_utf8(path) || form_fault(path)) return false;
  const auto names = text::split(path, '/');
  return names.back().size() > extension.size() && names.back().ends_with(extension) &&
         text::ascii_lower(names.back()) != manifest && names.front() != proposals &&
         std::ranges::none_of(names, is_hidden);
}

std::string key(std::string_view path) {
  return text::composed(text::lower(path));
}

std::string of_proposal(std::string_view path) {
  std::string result;
  for (const std::string_view name : text::split(path, '/')) result += usable(name) + "/";
  result.pop_back();
  // An ending in other case is replaced, so "Plan.MD" gives "Plan.md"; "notes.txt" gives
  // "notes.txt.md". The result may still be one that `fault` refuses, such as "../x.md".
  if (text::ascii_lower(result).ends_with(extension))
    result.resize(result.size() - extension.size());
  return result.append(extension);
}

std::optional<std::string> from_name(std::string_view name) {
  // With no slash, `rfind` gives npos and npos + 1 is 0, so the whole name is the file.
  // "notes/plan" gives "notes/plan.md", and "plan.txt" gives nothing.
  const std::string_view file = name.substr(name.rfind('/') + 1);
  if (file.empty() || file == extension) return std::nullopt;
  if (file.find('.') == file.npos) return fmt::format("{}{}", name, extension);
  return file.ends_with(extension) ? std::optional<std::string>(name) : std::nullopt;
}

// The whole name must be the id, in the folder at the top; `session_named_in` also finds an id
// within a longer name or a deeper folder.
std::optional<Uuid> session_of(std::string_view path) {
  if (!path.starts_with(sessions) || !path.ends_with(extension)) return std::nullopt;
  path.remove_suffix(extension.size());
  return Uuid::parse(path.substr(std::min(sessions.size(), path.size())));
}

std::string of_session(const Uuid& session) { return fmt::format("{}{}{}", sessions, session.text(), extension); }

bool is_among_sessions(std::string_view path) { return below(sessions, path).has_value(); }

std::optional<Uuid> session_named_in(std::string_view path) {
  constexpr std::size_t length = 36;
  const std::string_view name = below(sessions, path).value_or("");
  // Tries every 36 characters in a row; a shorter name never enters the loop, as `length` is added
  // to `at` and not subtracted from the size.
  for (std::size_t at = 0; at + length <= name.size(); ++at)
    if (const auto id = Uuid::parse(name.substr(at, length))) return id;
  return std::nullopt;
}

bool is_slot(std::string_view path, std::string_view name) {
  if (!path.starts_with(slots)) return false;
  path.remove_prefix(slots.size());
  // Skips at most one directory, so the shared "_slots/x.md" and the personal "_slots/u1/x.md" are
  // both the slot "x.md".
  return path.substr(path.find('/') + 1) == name;  // npos + 1 is 0
}

std::optional<std::string> private_slot(std::string_view path) {
  // Names the directory below `slots` itself, even when the path lies in a copy such as "_slots
  // 2".
  const std::string_view owner = slot_owner(path);
  return owner.empty() ? std::nullopt : std::optional(fmt::format("{}{}/", slots, owner));
}

std::optional<std::string> for_writing(std::string_view path,
                                       std::optional<std::string_view> owner) {
  // A slot of another person gives nothing, and so does any person's slot when there is no owner,
  // as an empty optional equals no name.
  if (const std::string_view present = slot_owner(path); !present.empty())
    return present == owner ? std::optional<std::string>(path) : std::nullopt;
  // Shared slots are moved to the owner: with "u1", "_slots/x.md" becomes "_slots/u1/x.md".
  // Without an owner they stay shared.
  if (!owner || !path.starts_with(slots) || path == slots) return std::string(path);
  return fmt::format("{}{}/{}", slots, *owner, path.substr(slots.size()));
}

}  // namespace orvane::page_path
