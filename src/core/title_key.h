#pragma once

#include <string>
#include <string_view>

namespace orvane {

// Equal for titles that people take for the same: letter case and white space don't count.
std::string title_key(std::string_view title);

}  // namespace orvane
