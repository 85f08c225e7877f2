/*
 * Keeps quoted wildcards and braces apart from live ones while a word is being read, by swapping
 * `*`, `?` and `{` for control characters at the same index of a second table. as_text undoes the
 * swap, and add_texts_of expands the braces that are still live.
 */
#include "core/capture/shell_words.h"

#include <algorithm>

#include "core/capture/braces.h"

namespace orvane::capture {
namespace {

constexpr std::string_view special_characters = "*?{";
constexpr std::string_view quoted_characters = "\x02\x03\x04";

std::string translated(std::string text, std::string_view from, std::string_view to) {
  for (char& c : text)
    if (const std::size_t at = from.find(c); at != from.npos) c = to[at];
  return text;
}

}  // namespace

bool has_any(std::string_view text, std::string_view characters) {
  return text.find_first_of(characters) != text.npos;
}

char quoted(char c) {
  const std::size_t at = special_characters.find(c);
  return at == special_characters.npos ? c : quoted_characters[at];
}

std::string quoted(std::string text) {
  return translated(std::move(text), special_characters, quoted_characters);
}

std::string as_text(std::string word) {
  return translated(std::move(word), quoted_characters, special_characters);
}

// A quoted `{` is still swapped when the braces are expanded, and only then becomes `{` again.
// Quoted `*` and `?` stay swapped in the result, so that they are not taken for wildcards.
void add_texts_of(const std::string& word, std::vector<std::string>& texts) {
  const auto expanded =
      word.find('{') == word.npos ? std::vector<std::string>{word} : expand_braces(word);
  // Those braces that are left mean nothing any more.
  for (const std::string& text : expanded)
    texts.push_back(translated(text, quoted_characters.substr(2), special_characters.substr(2)));
}

std::size_t end_of_choice(std::string_view text) {
  constexpr std::size_t longest = 256;
  text = text.substr(0, longest);
  // A `]` in first place, even after `!` or `^`, is one of the characters to choose from: "]a]"
  // ends at 2.
  const std::size_t first = has_any(text.substr(0, 1), "!^") ? 1 : 0;
  for (std::size_t i = first; i < text.size(); ++i) {
    const char c = text[i];
    if (c == ']' && i > first) return i;
    if (c == '\\') {
      ++i;
    } else if (c == '"' || c == '\'') {
      i = std::min(text.find(c, i + 1), text.size());
    } else if (c == '[' && has_any(text.substr(i + 1, 1), ":.=")) {
      const char end[] = {text[i + 1], ']'};
      constexpr std::size_t longest_name = 16;
      // In "[:digit:]" the name's end is found at 5, and 5 + 3 is the `]` that closes the class
      // and not the choice.
      const std::size_t found = text.substr(i + 2, longest_name).find({end, sizeof end});
      if (found != text.npos) i += found + 3;
    } else if (has_any({&c, 1}, "/ \t\n;&|<>($`")) {
      break;
    }
  }
  return text.npos;
}

}  // namespace orvane::capture
