// Whoever writes a page has seen it without its secrets. What people keep in their own files must
// not become "[REDACTED:...]" there because an agent changed something else.
#pragma once

#include <string>
#include <string_view>

#include "core/sanitize.h"
#include "wiki/frontmatter.h"

namespace orvane::wiki {

// `sent` became `page` when it was cleaned and admitted. The lines and properties that its writer gave back as
// they are in `source` once that is cleaned, become again what they are in `source`. A secret of the writer's own
// leaves the same placeholder behind as a person's: it stays taken out.
void restore_own_words(ParsedPage& page, const ParsedPage& sent, const ParsedPage& source,
                       const Sanitizer& sanitizer);

}  // namespace orvane::wiki
