// Texts for agents that are cut where they get long, and say so.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace orvane {

// The first characters, and behind them how many more there are: "[body truncated; 12 chars
// omitted]" for a `what` of "body". The note comes on top of the limit.
std::string clip(std::string_view text, std::size_t characters, std::string_view what);

}  // namespace orvane
