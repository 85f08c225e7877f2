#include "core/reading.h"

#include <algorithm>
#include <charconv>
#include <fmt/format.h>
#include <re2/re2.h>
#include <unicode/uchar.h>
#include <unicode/utf16.h>

#include "base/text.h"

namespace orvane {
namespace {

// Colours, cursor movements, character sets; window titles and links with all that belongs to them.
constexpr const char* terminal_sequence =
    R"(\x1b\[[0-9;?]*[ -/]*[@-~]|\x1b\][^\x07\x1b]*(?:\x07|\x1b\\)|\x1b[ -/]+[0-~]|\x1b[@-Z\\-_])";

bool is_visible_ascii(char c) {
  return (c >= ' ' && c <= '~') || c == '\n' || c == '\r' || c == '\t';
}

bool is_invisible(char32_t c) {
  return c < 0x20 || (c >= 0x7F && c <= 0x9F) ||
         u_hasBinaryProperty(static_cast<UChar32>(c), UCHAR_DEFAULT_IGNORABLE_CODE_POINT);
}

struct Escape {
  std::size_t length = 0;  // 0: the backslash begins no escape
  char32_t character = 0;
};

// The unit of UTF-16 that is written as \uXXXX at `place`.
std::optional<std::uint16_t> utf16_unit_at(std::string_view text, std::size_t place) {
  std::uint16_t unit = 0;
  if (place + 6 > text.size() || text.substr(place, 2) != "\\u") return std::nullopt;
  const char* digits = text.data() + place + 2;
  if (std::from_chars(digits, digits + 4, unit, 16).ptr != digits + 4) return std::nullopt;
  return unit;
}

// The JSON escape that begins with the backslash at `place`.
Escape escape_at(std::string_view text, std::size_t place) {
  constexpr std::string_view letters = "\"\\/bfnrt";
  constexpr std::string_view characters = "\"\\/\b\f\n\r\t";
  if (place + 1 < text.size()) {
    const std::size_t found = letters.find(text[place + 1]);
    if (found != letters.npos) return {2, static_cast<char32_t>(characters[found])};
  }
  const auto first = utf16_unit_at(text, place);
  if (!first) return {};
  if (!U16_IS_SURROGATE(*first)) return {6, *first};
  const auto second = utf16_unit_at(text, place + 6);
  if (!U16_IS_LEAD(*first) || !second || !U16_IS_TRAIL(*second)) return {};
  return {12, static_cast<char32_t>(U16_GET_SUPPLEMENTARY(*first, *second))};
}

}  // namespace

Reading::Reading(std::string_view text) : text_(text) {
  static const RE2 sequence(terminal_sequence);
  for (std::size_t at = 0; at < text.size();) {
    if (is_visible_ascii(text[at])) {
      ++at;
      continue;
    }
    std::string_view rest = text.substr(at);
    const char32_t character = text::next_code_point(rest);
    std::size_t size = text.size() - at - rest.size();
    const bool is_utf8 = character != 0xFFFD || size > 1;
    re2::StringPiece found;
    if (character == 0x1B && sequence.Match(text, at, text.size(), RE2::ANCHOR_START, &found, 1))
      size = found.size();
    if (!is_utf8 || is_invisible(character))
      text_.replace(at, size, size, hidden);
    else if (text::is_white_space(character))
      text_.replace(at, size, size, ' ');
    at += size;
  }
}

std::optional<Reading> Reading::joined() const {
  Reading result;
  std::size_t end = 0;
  for (std::size_t at = text_.find(hidden); at != text_.npos; at = text_.find(hidden, end)) {
    result.copy(text_, at);
    end = std::min(text_.find_first_not_of(hidden, at), text_.size());
    result.go_on_at(end);
  }
  if (result.jumps_.empty()) return std::nullopt;
  result.copy(text_, text_.size());
  return result;
}

std::optional<Reading> Reading::decoded() const {
  Reading result;
  for (std::size_t at = text_.find('\\'); at != text_.npos; at = text_.find('\\', at)) {
    const Escape escape = escape_at(text_, at);
    if (escape.length == 0) {
      ++at;
      continue;
    }
    result.copy(text_, at);
    text::append_code_point(result.text_, escape.character);
    at += escape.length;
    result.go_on_at(at);
  }
  if (result.jumps_.empty()) return std::nullopt;
  result.copy(text_, text_.size());
  result.text_ = Reading(result.text_).text_;
  return result;
}

std::size_t Reading::place_in_source(std::size_t place) const {
  const auto next = std::ranges::upper_bound(jumps_, place, {}, &Jump::here);
  if (next == jumps_.begin()) return place;
  const Jump& last = *std::prev(next);
  return last.there + (place - last.here);
}

void Reading::copy(std::string_view source, std::size_t end) {
  const std::size_t begin = jumps_.empty() ? 0 : jumps_.back().there;
  text_ += source.substr(begin, end - begin);
}

bool is_escaped(std::string_view text, std::size_t place) {
  const std::size_t backslashes =
      text.substr(0, place).find_last_not_of('\\') + 1;  // npos + 1 is 0
  return (place - backslashes) % 2 == 1;
}

std::size_t end_of_escape(std::string_view text, std::size_t place) {
  if (!is_escaped(text, place)) return place;
  return std::max(place, place - 1 + escape_at(text, place - 1).length);
}

std::string without_controls(std::string text) {
  // A byte order mark at the beginning stays, and so do the tags in the flags of some countries.
  static const RE2 controls(fmt::format(
      "({})|{}|{}", R"(^\x{FEFF}|\x{1F3F4}[\x{E0020}-\x{E007E}]+\x{E007F})", terminal_sequence,
      R"([\x00-\x08\x0B\x0C\x0E-\x1F\x7F-\x{9F}\x{202A}-\x{202E}\x{2061}-\x{2064}\x{2066}-\x{2069})"
      R"(\x{FEFF}\x{E0000}-\x{E007F}])"));
  RE2::GlobalReplace(&text, controls, R"(\1)");
  return text;
}

}  // namespace orvane
