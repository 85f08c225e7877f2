#pragma once

#include <string>
#include <string_view>

namespace orvane {

// As browsers take it. Quick rather than small.
std::string gzip(std::string_view text);

}  // namespace orvane
