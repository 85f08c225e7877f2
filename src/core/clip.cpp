/*
 * Cuts texts by code points, not bytes, so that no character is split. `clip` and `clip_within`
 * both take their beginning from `first_characters`, and `has_clip_note` recognises the note that
 * `clip` writes, so the wording in those two must change together.
 */
#include "core/clip.h"

#include <fmt/format.h>

#include "base/text.h"

namespace orvane {

std::string clip(std::string_view text, std::size_t characters, std::string_view what) {
  const std::size_t total = text::count_code_points(text);
  if (total <= characters) return std::string(text);
  return fmt::format("{}\n[{} truncated; {} chars omitted]", first_characters(text, characters), what,
                     total - characters);
}

bool has_clip_note(std::string_view text, std::string_view what) {
  const std::string beginning = fmt::format("\n[{} truncated; ", what);
  constexpr std::string_view end = " chars omitted]";
  for (std::size_t at = 0; (at = text.find(beginning, at)) != text.npos;) {
    at += beginning.size();
    // Without a further line break the count is huge, and `substr` stops at the end of the text.
    const std::string_view line = text.substr(at, text.find('\n', at) - at);
    // Only digits may stand before the ending: in "12 chars omitted]" the first other character is
    // at 2, and 17 - 15 is 2.
    if (line.ends_with(end) && line.find_first_not_of("0123456789") == line.size() - end.size()) return true;
  }
  return false;
}

std::string clip_within(std::string_view text, std::size_t room) {
  constexpr std::string_view note = "\n[truncated]";
  if (text::count_code_points(text) <= room) return std::string(text);
  // The note alone takes 12 characters. With less room nothing is returned, rather than half a
  // note.
  if (room < note.size()) return {};
  return std::string(first_characters(text, room - note.size())).append(note);
}

std::string_view first_characters(std::string_view text, std::size_t characters) {
  std::string_view rest = text;
  for (std::size_t i = 0; i < characters && !rest.empty(); ++i) text::next_code_point(rest);
  return text.substr(0, text.size() - rest.size());
}

}  // namespace orvane
