/*
 * Works on UTF-8 held in plain byte strings. Functions that care about characters loop over
 * next_code_point, which takes at least one byte off a text that is not empty, so the loops end;
 * append_code_point builds results the other way round. Searches for ASCII characters go over
 * bytes directly, since no byte of a longer character lies in that range. The views that trim,
 * split and first_bytes return point into the caller's text and must not outlive it.
 */
#include "base/text.h"

#include <fmt/format.h>
#include <unicode/locid.h>
#include <unicode/normalizer2.h>
#include <unicode/uchar.h>
#include <unicode/unistr.h>
#include <unicode/utf8.h>

#include <algorithm>
#include <charconv>
#include <utility>

namespace orvane::text {
namespace {

constexpr char32_t replacement = 0xFFFD;

// No locale takes part, and bytes of longer characters lie outside both ranges.
char lower_letter(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c; }
char upper_letter(char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 32) : c; }

// Where the character that ends at `end` begins.
std::size_t start_of_last_character(std::string_view text, std::size_t end) {
  // `end` must not be 0. The search goes back over four bytes at most, the longest that a
  // character can be, even through a run of stray trail bytes.
  std::size_t start = end - 1;
  while (start > 0 && end - start < 4 && U8_IS_TRAIL(static_cast<unsigned char>(text[start])))
    --start;
  return start;
}

}  // namespace

std::string_view trim(std::string_view text) {
  while (!text.empty()) {
    // Decodes from a copy, so that the first letter that is no white space stays in `text`.
    std::string_view rest = text;
    if (!is_white_space(next_code_point(rest))) break;
    text = rest;
  }
  while (!text.empty()) {
    const std::size_t start = start_of_last_character(text, text.size());
    std::string_view last = text.substr(start);
    const char32_t code_point = next_code_point(last);
    // Bytes left in `last` mean that it was not one whole character. In "a \x80" the step back
    // reaches the blank, but the stray byte follows it, so nothing is cut.
    if (!last.empty() || !is_white_space(code_point)) break;
    text = text.substr(0, start);
  }
  return text;
}

std::string ascii_lower(std::string_view text) {
  std::string result(text);
  std::ranges::transform(result, result.begin(), lower_letter);
  return result;
}

std::string ascii_upper(std::string_view text) {
  std::string result(text);
  std::ranges::transform(result, result.begin(), upper_letter);
  return result;
}

bool equal_ignoring_ascii_case(std::string_view a, std::string_view b) {
  return std::ranges::equal(a, b, {}, lower_letter, lower_letter);
}

std::string lower(std::string_view text) {
  std::string result;
  // The root locale keeps the result the same on every machine; a Turkish one would map "I"
  // differently.
  icu::UnicodeString::fromUTF8({text.data(), static_cast<std::int32_t>(text.size())})
      .toLower(icu::Locale::getRoot())
      .toUTF8String(result);
  return result;
}

std::string composed(std::string_view text) {
  UErrorCode status = U_ZERO_ERROR;
  std::string result;
  icu::StringByteSink<std::string> sink(&result);
  icu::Normalizer2::getNFCInstance(status)->normalizeUTF8(
      0, {text.data(), static_cast<std::int32_t>(text.size())}, sink, nullptr, status);
  // When normalizing reports a failure, the text comes back as it was.
  return U_SUCCESS(status) ? result : std::string(text);
}

std::vector<std::string_view> split(std::string_view text, char separator) {
  std::vector<std::string_view> pieces;
  for (;;) {
    const std::size_t end = text.find(separator);
    // There is one piece more than there are separators: "a," gives "a" and "", and an empty text
    // gives one empty piece.
    pieces.push_back(text.substr(0, end));
    if (end == std::string_view::npos) return pieces;
    text.remove_prefix(end + 1);
  }
}

std::string collapse_white_space(std::string_view text) {
  std::string result;
  bool between_words = false;
  while (!text.empty()) {
    const char32_t c = next_code_point(text);
    if (is_white_space(c)) {
      between_words = true;
    } else {
      // The space is written only once another word begins, so white space at the end leaves
      // nothing, and the check for an empty result drops it at the beginning.
      if (std::exchange(between_words, false) && !result.empty()) result += ' ';
      append_code_point(result, c);
    }
  }
  return result;
}

std::string joined_with_and(const std::vector<std::string>& texts) {
  std::string result;
  for (std::size_t i = 0; i < texts.size(); ++i) {
    // For three texts, the second gets ", " and the third " and "; for two, the second gets " and
    // " at once.
    if (i > 0) result += i + 1 == texts.size() ? " and " : ", ";
    result += texts[i];
  }
  return result;
}

// `from` must not be empty, or the search would find the same place for ever. It goes on behind
// each match in the old text, so what `to` brings in is not searched: "aaa" with "aa" to "b" gives
// "ba".
std::string replace_all(std::string text, std::string_view from, std::string_view to) {
  std::size_t at = text.find(from);
  if (at == std::string::npos) return text;
  std::string result;
  std::size_t copied = 0;
  for (; at != std::string::npos; at = text.find(from, copied)) {
    result.append(text, copied, at - copied).append(to);
    copied = at + from.size();
  }
  return result.append(text, copied);
}

std::string wrapped(std::string_view text, std::size_t width, std::size_t indent) {
  // Never below 20 characters, even if the indented lines then pass the width: 80 with indent 4
  // gives 76, but 22 with indent 4 gives 20.
  const std::size_t room = width > indent + 20 ? width - indent : 20;
  std::string result;
  bool first = true;
  for (std::string_view line : split(text, '\n')) {
    do {
      std::string_view rest = line;
      // Skips as many characters as there is room for; what is left in `rest` does not fit.
      for (std::size_t i = 0; i < room && !rest.empty(); ++i) next_code_point(rest);
      std::size_t end = line.size();
      if (!rest.empty()) {
        // The search starts at the first byte that does not fit, so a blank right behind a full
        // line counts. Without any blank up to there, the long word stays whole and the line ends
        // at the next blank, or not at all.
        end = line.rfind(' ', end - rest.size());
        if (end == line.npos) end = std::min(line.find(' '), line.size());
      }
      // An empty piece gets no indentation, so no blanks trail on empty lines.
      if (!std::exchange(first, false)) result += "\n" + std::string(end ? indent : 0, ' ');
      result += line.substr(0, end);
      // Takes the blank at the break along. The loop tests at its end so that an empty line still
      // gives its line feed.
      line.remove_prefix(std::min(end + 1, line.size()));
    } while (!line.empty());
  }
  return result;
}

std::string quoted(std::string_view text) {
  std::string out = "\"";
  while (!text.empty()) {
    const char32_t c = next_code_point(text);
    if (c == '"' || c == '\\') out.append(1, '\\').append(1, static_cast<char>(c));
    else if (c == '\n') out += "\\n";
    else if (c == '\r') out += "\\r";
    else if (c == '\t') out += "\\t";
    else if (is_control(c)) out += fmt::format("\\u{{{:x}}}", static_cast<int>(c));
    else append_code_point(out, c);
  }
  return out + '"';
}

std::string shell_quoted(std::string_view text) {
  constexpr std::string_view plain =
      "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789%+,-./:=_";
  // An empty text needs its quotes, or the word would vanish from the command line.
  if (!text.empty() && text.find_first_not_of(plain) == text.npos) return std::string(text);
  // Nothing can be escaped within single quotes, so each one inside closes the quotes, adds an
  // escaped one and opens them again: it's becomes 'it'\''s'.
  return fmt::format("'{}'", replace_all(std::string(text), "'", R"('\'')"));
}

std::optional<bool> read_switch(std::string_view text) {
  const std::string word = ascii_lower(trim(text));
  if (word == "1" || word == "on" || word == "yes" || word == "true") return true;
  if (word == "0" || word == "off" || word == "no" || word == "false") return false;
  return std::nullopt;
}

std::optional<std::size_t> read_choice(std::string_view text, std::size_t entries) {
  // from_chars accepts no plus sign. Only one is taken off, so "++2" is no choice.
  if (text.starts_with('+')) text.remove_prefix(1);
  std::size_t number = 0;
  const char* const end = text.data() + text.size();
  const auto [read_until, error] = std::from_chars(text.data(), end, number);
  // Rejects "2x", which is not read to its end, and numbers too large for the type. As 0 is
  // refused, the subtraction below cannot wrap: "+2" of 3 entries gives 1.
  const bool is_there = error == std::errc() && read_until == end && number >= 1 && number <= entries;
  return is_there ? std::optional(number - 1) : std::nullopt;
}

// Looks at the first byte left out: if it is a trail byte, the cut lies within a character and
// moves back. "né" with 2 bytes gives "n".
std::string_view first_bytes(std::string_view text, std::size_t bytes) {
  if (text.size() <= bytes) return text;
  while (bytes > 0 && U8_IS_TRAIL(static_cast<unsigned char>(text[bytes]))) --bytes;
  return text.substr(0, bytes);
}

std::string shortened(std::string_view text, std::size_t bytes) {
  constexpr std::string_view ellipsis = "…";
  if (text.size() <= bytes) return std::string(text);
  // The ellipsis takes three bytes itself, so a smaller limit leaves nothing. "memory" in 5 bytes
  // keeps two: "me…".
  if (bytes < ellipsis.size()) return {};
  return std::string(first_bytes(text, bytes - ellipsis.size())).append(ellipsis);
}

std::string shortened_to_characters(std::string_view text, std::size_t characters) {
  if (count_code_points(text) <= characters) return std::string(text);
  std::string_view rest = text;
  // Starts at 1 to leave one character for the ellipsis.
  for (std::size_t i = 1; i < characters; ++i) next_code_point(rest);
  return std::string(text.substr(0, text.size() - rest.size())) + "…";
}

// `text` must not be empty.
char32_t next_code_point(std::string_view& text) {
  std::int32_t position = 0;
  // No character is longer than four bytes, and the cap keeps the size of a huge text within 32
  // bits.
  const auto size = static_cast<std::int32_t>(std::min<std::size_t>(text.size(), 4));
  UChar32 code_point = 0;
  U8_NEXT(text.data(), position, size, code_point);
  // U8_NEXT may have moved over several bytes of a broken sequence, but only one is taken off. A
  // character cut short to two bytes thus gives two U+FFFD, and is_valid_utf8 relies on this.
  if (code_point < 0) {
    text.remove_prefix(1);
    return replacement;
  }
  text.remove_prefix(static_cast<std::size_t>(position));
  return static_cast<char32_t>(code_point);
}

void append_code_point(std::string& out, char32_t code_point) {
  char bytes[U8_MAX_LENGTH];
  std::int32_t size = 0;
  // Checks nothing, so the code point must be a valid one, as those from next_code_point are.
  U8_APPEND_UNSAFE(bytes, size, static_cast<UChar32>(code_point));
  out.append(bytes, static_cast<std::size_t>(size));
}

std::size_t count_code_points(std::string_view text) {
  std::size_t count = 0;
  for (; !text.empty(); ++count) next_code_point(text);
  return count;
}

bool is_letter_or_digit(char32_t c) {
  const auto code_point = static_cast<UChar32>(c);
  // All numbers count, not just decimal digits: "½" does too.
  return u_hasBinaryProperty(code_point, UCHAR_ALPHABETIC) ||
         (U_GET_GC_MASK(code_point) & U_GC_N_MASK) != 0;
}

char32_t plain_letter(char32_t c) {
  if (c < 0x80) return static_cast<char32_t>(lower_letter(static_cast<char>(c)));
  UErrorCode status = U_ZERO_ERROR;
  const icu::Normalizer2* normalizer = icu::Normalizer2::getNFDInstance(status);
  auto letter = static_cast<UChar32>(c);
  icu::UnicodeString parts;
  // Only a decomposition that ends in a mark is an accented letter: "É" gives "E" and U+0301, and
  // then "e". A Korean syllable comes apart into letters and so stays whole.
  if (U_SUCCESS(status) && normalizer->getDecomposition(letter, parts) &&
      u_charType(parts.char32At(parts.length() - 1)) == U_NON_SPACING_MARK)
    letter = parts.char32At(0);
  return static_cast<char32_t>(u_tolower(letter));
}

bool is_white_space(char32_t c) {
  return c == ' ' || (c >= 0x09 && c <= 0x0D) || c == 0x85 || c == 0xA0 || c == 0x1680 ||
         (c >= 0x2000 && c <= 0x200A) || c == 0x2028 || c == 0x2029 || c == 0x202F || c == 0x205F ||
         c == 0x3000;
}

// The range from 0x80 belongs to it because terminals may take U+009B for the beginning of an
// escape sequence.
bool is_control(char32_t c) { return c < 0x20 || (c >= 0x7F && c < 0xA0); }

bool has_control(std::string_view text) {
  while (!text.empty())
    if (is_control(next_code_point(text))) return true;
  return false;
}

bool is_valid_utf8(std::string_view text) {
  // A valid U+FFFD has three bytes, an invalid byte is taken off alone.
  while (!text.empty()) {
    const std::size_t before = text.size();
    if (next_code_point(text) == replacement && before - text.size() == 1) return false;
  }
  return true;
}

std::string to_valid_utf8(std::string_view text) {
  if (is_valid_utf8(text)) return std::string(text);
  std::string result;
  while (!text.empty()) append_code_point(result, next_code_point(text));
  return result;
}

// Takes a plain function pointer, so a lambda passed here cannot capture. Invalid bytes reach the
// test as U+FFFD.
std::string question_marks_for(bool (*is_unwanted)(char32_t), std::string_view text) {
  std::string result;
  while (!text.empty()) {
    const char32_t code_point = next_code_point(text);
    append_code_point(result, is_unwanted(code_point) ? U'?' : code_point);
  }
  return result;
}

}  // namespace orvane::text
