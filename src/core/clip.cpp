#include "core/clip.h"

#include <fmt/format.h>

#include "base/text.h"

namespace orvane {

std::string clip(std::string_view text, std::size_t characters, std::string_view what) {
  const std::size_t total = text::count_code_points(text);
  if (total <= characters) return std::string(text);
  std::string_view rest = text;
  for (std::size_t i = 0; i < characters; ++i) text::next_code_point(rest);
  return fmt::format("{}\n[{} truncated; {} chars omitted]",
                     text.substr(0, text.size() - rest.size()), what, total - characters);
}

}  // namespace orvane
