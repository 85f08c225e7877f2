// The braces of shells and of search patterns.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace orvane::capture {

// "a.h" and "a.c" for "a.{h,c}"; "a1" and "a2" for "a{1..2}", but "a*" for "a{p..x}". What stands for
// more than 64 texts comes as unknown_text.
std::vector<std::string> expand_braces(std::string_view text);

}  // namespace orvane::capture
