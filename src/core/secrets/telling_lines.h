// The few lines of a text that the dear patterns for settings have to be tried on.
#pragma once

#include <string>
#include <string_view>

namespace orvane::secrets {

// Those that assign something to a name that may tell a secret, or name a hidden folder. Looking for them takes a
// quarter of the time that the patterns would take for the whole text.
std::string telling_lines(std::string_view text);

}  // namespace orvane::secrets
