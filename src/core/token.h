// Names and ids that programs give to things. What agents report is stored and searched by them, so
// anything else under such a name is not one.
#pragma once

#include <cstddef>
#include <string_view>

namespace orvane {

// Whether the text has 1 to `longest` letters, digits and characters of `also`.
bool is_token(std::string_view text, std::size_t longest, std::string_view also);

}  // namespace orvane
