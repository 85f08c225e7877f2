/*
 * Folds missing and blank texts into nullopt; others come back as trimmed copies.
 */
#include "base/given.h"

#include "base/text.h"

namespace orvane {

std::optional<std::string> given(const std::optional<std::string>& text) {
  if (!text || text::is_blank(*text)) return std::nullopt;
  return std::string(text::trim(*text));
}

}  // namespace orvane
