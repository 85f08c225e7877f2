/*
 * Replaces straight quotation marks, hyphens and three dots by typographic signs. typeset() copies
 * plain stretches and decides at each sign by the character before it and the text behind it.
 * `before` carries the last character on to the next call, so a quotation may run across pieces of
 * a paragraph.
 */
#include "web/frame/typography.h"

#include <algorithm>

#include "base/text.h"

namespace orvane::web {
namespace {

// Whether a quotation begins here, and none ends.
bool opens(char32_t before, std::string_view rest) {
  const bool has_room = before == 0 || text::is_white_space(before) || std::u32string_view(U"([{<-–—/“‘").find(before) != std::u32string_view::npos;
  return has_room && !(rest.starts_with(' ') || rest.starts_with('\n'));
}

char32_t last_of(std::string_view text) {
  // The text must not be empty. Steps back over UTF-8 continuation bytes to the first byte of the
  // character.
  std::size_t begin = text.size() - 1;
  while (begin > 0 && (text[begin] & 0xC0) == 0x80) --begin;
  text.remove_prefix(begin);
  return text::next_code_point(text);
}

// Of four, two short ones are made; of five, a long and a short one.
std::string dashes(std::size_t hyphens) {
  if (hyphens == 1) return "-";
  // 7 leaves 1 and is odd, so 4 go into two short ones and 3 into a long one; 6 makes two long
  // ones.
  const std::size_t in_short_ones = hyphens % 3 == 0 ? 0 : hyphens % 2 == 0 ? hyphens : hyphens % 3 == 2 ? 2 : 4;
  std::string dashes;
  for (std::size_t i = 0; i < (hyphens - in_short_ones) / 3; ++i) dashes += "—";
  for (std::size_t i = 0; i < in_short_ones / 2; ++i) dashes += "–";
  return dashes;
}

}  // namespace

std::string typeset(std::string_view text, char32_t& before) {
  std::string set;
  set.reserve(text.size());
  while (!text.empty()) {
    const std::size_t plain = std::min(text.find_first_of("\"'-."), text.size());
    set.append(text.substr(0, plain));
    text.remove_prefix(plain);
    if (text.empty()) break;
    const char sign = text.front();
    const std::size_t length = sign == '-'                ? std::min(text.find_first_not_of('-'), text.size())
                               : text.starts_with("...") ? 3
                                                          : 1;
    text.remove_prefix(length);
    // `set` already holds the signs made so far, so a single mark right after “ opens too.
    const bool is_opening = opens(set.empty() ? before : last_of(set), text);
    const bool is_year = !text.empty() && text.front() >= '0' && text.front() <= '9';  // the '90s
    switch (sign) {
      case '"': set += is_opening ? "“" : "”"; break;
      case '\'': set += is_opening && !is_year ? "‘" : "’"; break;
      case '-': set += dashes(length); break;
      default: set += length == 3 ? "…" : ".";
    }
  }
  // An empty piece leaves `before` as it was.
  if (!set.empty()) before = last_of(set);
  return set;
}

}  // namespace orvane::web
