// Codes that let somebody in once, when all else is lost: services give ten of them at a time.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/secrets/patterns.h"

namespace orvane::secrets {

// Matches where such a list may begin.
std::string lists_of_codes();
// In JSON, in Markdown, numbered, one on each line or side by side.
void find_lists_of_codes(std::string_view text, std::vector<Found>& found);

}  // namespace orvane::secrets
