/*
 * Looks for the heading of a list of codes and collects what follows it, until a word without a
 * digit shows that the list is over.
 */
#include "core/secrets/codes.h"

#include <algorithm>
#include <re2/re2.h>

namespace orvane::secrets {

std::string lists_of_codes() { return R"((?i)\b(?:backup|recovery|scratch)[ _-]?codes)"; }

void find_lists_of_codes(std::string_view text, std::vector<Found>& found) {
  static const RE2 head(lists_of_codes() + R"([^\r\n:=\[]{0,60}?(?:\\*["'][ \t]*)?(?:[:=][ \t\[]*|\r?\n))");
  static const RE2 code(R"((?:[\s,\[*"'`\\-]|\\[nr]|[0-9]{1,2}[.)][ \t])*([0-9A-Za-z]{4,}(?:[ -][0-9A-Za-z]{3,})*))");
  re2::StringPiece rest(text), value;
  while (RE2::FindAndConsume(&rest, head)) {
    // Consume matches only at the front of `rest` and moves it on, so codes must follow one
    // another, and the next heading is sought behind them.
    while (RE2::Consume(&rest, code, &value)) {
      // Whatever comes behind them has a word without a digit.
      if (std::ranges::none_of(value, [](char c) { return c >= '0' && c <= '9'; })) break;
      const auto begin = static_cast<std::size_t>(value.data() - text.data());
      found.push_back({begin, begin + value.size()});
    }
  }
}

}  // namespace orvane::secrets
