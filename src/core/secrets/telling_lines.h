// The few lines of a text on which the dear patterns have to be tried. Looking for them takes a quarter of the time
// that the patterns would take for the whole text.
#pragma once

#include <string>
#include <string_view>

namespace orvane::secrets {

// Those that assign something to a name that may tell a secret, or name a hidden folder.
std::string lines_with_settings(std::string_view text);

}  // namespace orvane::secrets
