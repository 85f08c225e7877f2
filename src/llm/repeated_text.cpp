/*
 * Cuts out of a service's answer what it repeats of the request, and puts a placeholder there.
 * without_credentials looks for the values of the sent headers as they are. without_question
 * reduces both the answer and the texts of the request to letters and digits, looks for long
 * common runs, and uses the place kept for each letter to cut the matching stretch from the
 * original.
 */
#include "llm/repeated_text.h"

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <optional>
#include <vector>

#include "base/json.h"
#include "base/text.h"

namespace orvane::llm {
namespace {

constexpr std::string_view placeholder = "[...]";

// They help whoever looks for the reason.
constexpr std::string_view public_headers[] = {
    "accept",         "accept-encoding", "anthropic-beta", "anthropic-version",
    "content-length", "content-type",    "host",           "openai-beta",
    "user-agent",     "x-request-id",    "x-title"};

// Bytes from 0x80 count as letters, so that characters beyond ASCII take part in the comparison
// byte by byte.
bool is_letter(unsigned char c) {
  return c >= 0x80 || (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
}

// The letters and digits of a text: they stay when it is quoted, escaped or wrapped.
struct Letters {
  struct Place {
    std::size_t begin, end;
  };
  std::string text;
  std::vector<Place> places;  // what each byte was written as

  // Both grow together: places[i] always belongs to text[i].
  void add(char letter, Place place) {
    if (!is_letter(static_cast<unsigned char>(letter))) return;
    text += letter;
    places.push_back(place);
  }
};

// Expects what follows the backslashes: `u00fc` gives 0xFC. Fewer than four hex digits give
// nothing.
std::optional<char32_t> escaped_code_point(std::string_view text) {
  std::uint32_t code = 0;
  if (text.size() < 5 || text[0] != 'u') return std::nullopt;
  const char* const end = text.data() + 5;
  if (std::from_chars(text.data() + 1, end, code, 16).ptr != end) return std::nullopt;
  return code;
}

Letters letters_of(std::string_view text) {
  Letters letters;
  for (std::size_t i = 0; i < text.size();) {
    const auto c = static_cast<unsigned char>(text[i]);
    if (c >= 0xF0) {  // these are escaped in two halves: easier left out on both sides
      i += 4;
      continue;
    }
    if (c != '\\') {
      letters.add(text[i], {i, i + 1});
      ++i;
      continue;
    }
    // Each quotation doubles the backslashes.
    const std::size_t begin = i;
    // The whole run is skipped, so `\n` and `\\n` come out alike. At the end of the text the
    // search finds nothing, hence the limit.
    i = std::min(text.find_first_not_of('\\', i), text.size());
    if (const auto code_point = escaped_code_point(text.substr(i))) {
      std::string character;
      // Halves of a pair add no letters, to match the four-byte characters skipped above.
      if (*code_point < 0xD800 || *code_point > 0xDFFF)
        text::append_code_point(character, *code_point);
      i += 5;
      for (const char letter : character) letters.add(letter, {begin, i});
    } else if (i < text.size() &&
               std::string_view("nrtbf").find(text[i]) != std::string_view::npos) {
      // The letter belongs to the escape and not to the text: `\nSie` gives `Sie`.
      ++i;
    }
  }
  return letters;
}

void add_texts(const json::Value& value, std::string& letters) {
  if (value.is_string()) {
    letters += letters_of(value.get_string()).text;
  } else if (value.is_array()) {
    for (const json::Value& element : value.get_array()) add_texts(element, letters);
  } else if (value.is_object()) {
    for (const auto& member : value.get_object())
      if (member.key() != "model") add_texts(member.value(), letters);  // refusals tell of it
  }
}

}  // namespace

std::string without_credentials(std::string text, const http::Headers& sent) {
  constexpr std::size_t shortest = 8;
  for (const auto& [name, value] : sent) {
    if (std::ranges::count(public_headers, text::ascii_lower(name))) continue;
    std::string_view secret = value;
    // The service may quote the key without its scheme.
    if (secret.starts_with("Bearer ")) secret.remove_prefix(7);
    // Shorter values stay, as they could turn up within ordinary words.
    if (secret.size() >= shortest) text = text::replace_all(std::move(text), secret, placeholder);
  }
  return text;
}

// Looks up every twelfth position and widens each hit both ways. A run of 24 letters covers a
// whole piece wherever it starts: one from 5 to 29 holds the piece from 12 to 24. A question that
// is not JSON has no texts, so nothing is cut.
std::string without_question(std::string_view text, std::string_view question) {
  constexpr std::size_t piece = 12, shortest = 24;
  std::string asked;
  add_texts(json::parse_or_null(question), asked);
  const auto& [letters, places] = letters_of(text);

  std::string result;
  std::size_t written = 0;  // of `text`
  for (std::size_t at = 0, free = 0; at + piece <= letters.size(); at += piece) {
    const std::size_t found = asked.find(std::string_view(letters).substr(at, piece));
    if (found == asked.npos) continue;
    // Stops at `free`, the end of the last cut, so that no stretch is cut twice and `written`
    // never goes back.
    std::size_t begin = at, before = found;
    while (begin > free && before > 0 && letters[begin - 1] == asked[before - 1]) --begin, --before;
    std::size_t end = at + piece, behind = found + piece;
    while (end < letters.size() && behind < asked.size() && letters[end] == asked[behind])
      ++end, ++behind;
    if (end - begin < shortest) continue;
    result += text.substr(written, places[begin].begin - written);
    result += placeholder;
    written = places[end - 1].end;
    free = end;
    // The loop adds a piece, so the search goes on right at `end`.
    at = end - piece;
  }
  result += text.substr(written);
  // A run can begin or end inside a character of several bytes, and the cut would leave half of
  // it.
  return text::to_valid_utf8(result);
}

}  // namespace orvane::llm
