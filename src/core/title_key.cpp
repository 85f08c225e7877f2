/*
 * Joins white space and makes letters small, to compare titles by.
 */
#include "core/title_key.h"

#include "base/text.h"

namespace orvane {

std::string title_key(std::string_view title) {
  return text::lower(text::collapse_white_space(title));
}

}  // namespace orvane
