// The words in a sentence of a script that has no blanks between them.
#pragma once

#include <string>
#include <string_view>

namespace orvane::fts {

// What a sentence in Chinese, Japanese or Korean is about, separated by blanks: "什么时候部署" asks
// for "部署". Without a dictionary these are pairs of neighbours, some of which are no words and
// match nothing. Empty where there are no such characters.
std::string cjk_words(std::string_view text);

}  // namespace orvane::fts
