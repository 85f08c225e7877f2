// What the text of a search tells beside its words.
#pragma once

#include <string>
#include <string_view>

namespace orvane::query_text {

// "What did we decide last time?": the answer lies in an earlier session rather than on a page.
// Known in Chinese, English and Portuguese.
bool asks_for_past_session(std::string_view text);

// The same for searches that differ only in case and blanks; at most 256 characters.
std::string normalized(std::string_view text);

// How much two searches have in common: from 0 to 1, all of their words.
double similarity(std::string_view a, std::string_view b);

}  // namespace orvane::query_text
