// File names for pages that are called after their titles.
#pragma once

#include <string>
#include <string_view>

namespace orvane::knowledge {

// "Always run the linter!" is "always-run-the-linter": small letters, digits and hyphens, at
// most 60. Titles in other scripts are told apart by a hash behind `nameless`, which is all of the
// slug where there is no word.
std::string page_slug(std::string_view title, std::string_view nameless = "rule");

// Eight digits that tell this title from others.
std::string title_hash(std::string_view title);

}  // namespace orvane::knowledge
