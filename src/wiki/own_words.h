// Whoever writes a page has seen it without its secrets. What people keep in their own files must
// not become "[REDACTED:...]" there because an agent changed something else.
#pragma once

#include <string>
#include <string_view>

#include "core/sanitize.h"
#include "wiki/frontmatter.h"

namespace orvane::wiki {

// The lines and properties of `page` that say what `source` says once it is cleaned, become again
// what they are in `source`.
void restore_own_words(ParsedPage& page, const ParsedPage& source, const Sanitizer& sanitizer);

}  // namespace orvane::wiki
