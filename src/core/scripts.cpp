/*
 * Tells by a table of ranges whether a character is Chinese, Japanese or Korean, and whether a
 * text holds one.
 */
#include "core/scripts.h"

#include <algorithm>

#include "base/text.h"

namespace orvane {

bool is_cjk(char32_t c) {
  static constexpr struct {
    char32_t first, last;
  } ranges[] = {
      {0x1100, 0x11FF}, {0x2E80, 0x2FFF}, {0x3005, 0x3006}, {0x3031, 0x3035}, {0x303B, 0x303B},
      {0x3040, 0x30FF}, {0x3130, 0x318F}, {0x31F0, 0x31FF}, {0x3400, 0x4DBF}, {0x4E00, 0x9FFF},
      {0xA960, 0xA97F}, {0xAC00, 0xD7FF}, {0xF900, 0xFAFF}, {0xFF66, 0xFF9F}, {0x20000, 0x323AF},
  };
  // The ranges hold punctuation too, such as the middle dot U+30FB between 0x3040 and 0x30FF,
  // hence the second test.
  return std::ranges::any_of(ranges, [c](auto range) { return range.first <= c && c <= range.last; }) &&
         text::is_letter_or_digit(c);
}

bool has_cjk(std::string_view text) {
  while (!text.empty())
    if (is_cjk(text::next_code_point(text))) return true;
  return false;
}

}  // namespace orvane
