// One page of two that had the same path in projects which are one now.
#pragma once

#include <string>
#include <string_view>

#include "wiki/frontmatter.h"

namespace orvane::wiki {

// Stands between the texts: "default/api" is where the second one comes from.
std::string merge_mark(std::string_view label);

// The text of the one file with that of the other below it. Doing it again changes nothing. It expires only if both
// did.
std::string joined_page(std::string_view ours, std::string_view theirs, std::string_view mark);

}  // namespace orvane::wiki
