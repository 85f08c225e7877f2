// Signs as a typesetter puts them: quotation marks that open and close, dashes, three dots in one.
#pragma once

#include <string>
#include <string_view>

namespace orvane::web {

// `before` is the character that stands before the text, 0 at the beginning of a paragraph; then its last one.
std::string typeset(std::string_view text, char32_t& before);

}  // namespace orvane::web
