// Chinese, Japanese and Korean, which have no blanks between words, or none that help.
#pragma once

#include <string_view>

namespace orvane {

bool is_cjk(char32_t character);
bool has_cjk(std::string_view text);

}  // namespace orvane
