#include "base/byte_size.h"

#include <cmath>
#include <fmt/format.h>
#include <string_view>

namespace orvane {

std::string byte_size_text(std::uint64_t bytes) {
  if (bytes < 1024) return fmt::format("{} B", bytes);
  double size = static_cast<double>(bytes) / 1024;
  std::string_view unit = "KiB";
  for (const std::string_view larger : {"MiB", "GiB"}) {
    if (std::round(size * 100) < 1024 * 100) break;  // as it would be shown
    size /= 1024;
    unit = larger;
  }
  return fmt::format("{:.2f} {}", size, unit);
}

}  // namespace orvane
