/*
 * Goes over a text twice. The first pass gathers runs of neighbouring CJK characters and adds the
 * single characters of each run, then its pairs; the second adds the words that have an Arabic
 * character in them, folded to one spelling. Both append to the same string through `add_word`, so
 * the CJK words stand before the Arabic ones whatever their order in the text. Words of other
 * scripts are dropped.
 */
#include "store/fts_query.h"

#include <algorithm>

#include "base/text.h"

namespace orvane::fts {
namespace {

struct Range {
  char32_t first;
  char32_t last;
};

template <std::size_t N>
constexpr bool is_in(const Range (&ranges)[N], char32_t c) {
  return std::ranges::any_of(ranges,
                             [c](Range range) { return range.first <= c && c <= range.last; });
}

// The ranges are broad and take in signs as well, so the second test leaves only letters and
// digits.
bool is_cjk(char32_t c) {
  static constexpr Range ranges[] = {
      {0x1100, 0x11FF}, {0x2E80, 0x2FFF}, {0x3005, 0x3006}, {0x3031, 0x3035}, {0x303B, 0x303B},
      {0x3040, 0x30FF}, {0x3130, 0x318F}, {0x31F0, 0x31FF}, {0x3400, 0x4DBF}, {0x4E00, 0x9FFF},
      {0xA960, 0xA97F}, {0xAC00, 0xD7FF}, {0xF900, 0xFAFF}, {0xFF66, 0xFF9F}, {0x20000, 0x323AF},
  };
  return is_in(ranges, c) && text::is_letter_or_digit(c);
}

// Tells the script only; punctuation in these ranges counts too. `add_arabic_words` has dealt with
// that before it asks.
bool is_arabic(char32_t c) {
  static constexpr Range ranges[] = {
      {0x0600, 0x06FF}, {0x0750, 0x077F}, {0x08A0, 0x08FF}, {0xFB50, 0xFDFF}, {0xFE70, 0xFEFF}};
  return is_in(ranges, c);
}

// Vowel signs, lengthened lines and marks of direction: people write a word with or without them.
bool is_optional_in_arabic(char32_t c) {
  static constexpr Range ranges[] = {{0x061C, 0x061C}, {0x0640, 0x0640}, {0x064B, 0x065F},
                                     {0x0670, 0x0670}, {0x06D6, 0x06ED}, {0x200E, 0x200F},
                                     {0x202A, 0x202E}, {0x2066, 0x2069}};
  return is_in(ranges, c);
}

// Both sets of Arabic digits become ASCII: 0x0663 - 0x0660 + '0' is '3'. Variants of a letter
// become its plain form, so that spellings which differ only there give the same word.
char32_t plain_arabic(char32_t c) {
  if (c >= 0x0660 && c <= 0x0669) return c - 0x0660 + '0';
  if (c >= 0x06F0 && c <= 0x06F9) return c - 0x06F0 + '0';
  switch (c) {
    case 0x0622: case 0x0623: case 0x0625: case 0x0671: return 0x0627;  // alef
    case 0x0624: return 0x0648;                                         // waw
    case 0x0626: case 0x0649: return 0x064A;                            // yeh
    case 0x0629: return 0x0647;                                         // heh
    default: return c;
  }
}

void add_word(std::string& words, std::string_view word) {
  if (!words.empty()) words += ' ';
  words += word;
}

// A run of n characters gives n singles and n - 1 pairs, so three give five words. An empty run
// adds nothing, which lets the caller pass one after every other character; `i + 1 < run.size()`
// holds up there, where `run.size() - 1` would wrap around.
void add_cjk(std::string& words, std::u32string_view run) {
  const auto add = [&](std::u32string_view characters) {
    std::string word;
    for (const char32_t c : characters) text::append_code_point(word, c);
    add_word(words, word);
  };
  for (std::size_t i = 0; i < run.size(); ++i) add(run.substr(i, 1));
  for (std::size_t i = 0; i + 1 < run.size(); ++i) add(run.substr(i, 2));
}

void add_arabic_words(std::string& words, std::string_view text) {
  std::string word;
  bool has_arabic = false;
  const auto end_word = [&] {
    if (has_arabic && !word.empty()) add_word(words, word);
    word.clear();
    has_arabic = false;
  };
  while (!text.empty()) {
    const char32_t c = text::next_code_point(text);
    // Has to come before the test for letters: a vowel sign that counted as a separator would cut
    // its word in two.
    if (is_optional_in_arabic(c)) continue;
    if (!text::is_letter_or_digit(c) || is_cjk(c)) {
      end_word();
    } else {
      // Asks about the character as it was read, since folding makes ASCII of Arabic digits. One
      // Arabic character is enough to keep the whole word, with any Latin letters in it.
      has_arabic |= is_arabic(c);
      text::append_code_point(word, plain_arabic(c));
    }
  }
  end_word();
}

}  // namespace

std::string cjk_index_text(std::string_view text) {
  // In UTF-8 each byte of a character beyond ASCII has its top bit set and is negative as a signed
  // char. Plain text, and an empty one, thus ends here without being decoded.
  const bool is_ascii =
      std::ranges::all_of(text, [](char c) { return static_cast<signed char>(c) >= 0; });
  if (is_ascii) return {};

  std::string words;
  std::u32string run;
  for (std::string_view rest = text; !rest.empty();) {
    const char32_t c = text::next_code_point(rest);
    if (is_cjk(c)) {
      run += c;
    } else {
      add_cjk(words, run);
      run.clear();
    }
  }
  // A run that reaches the end of the text has met no other character that would have closed it.
  add_cjk(words, run);
  add_arabic_words(words, text);
  return words;
}

}  // namespace orvane::fts
