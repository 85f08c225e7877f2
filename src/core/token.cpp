/*
 * Checks the length in bytes, then takes only ASCII letters, digits and bytes found in also; an
 * empty text fails.
 */
#include "core/token.h"

#include <algorithm>

namespace orvane {

bool is_token(std::string_view text, std::size_t longest, std::string_view also) {
  return !text.empty() && text.size() <= longest && std::ranges::all_of(text, [&](char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') ||
           also.find(c) != also.npos;
  });
}

}  // namespace orvane
