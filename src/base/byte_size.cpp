/*
 * Divides a size by 1024 until it fits its unit, and writes it with a fixed number of decimals.
 */
#include "base/byte_size.h"

#include <cmath>
#include <fmt/format.h>
#include <initializer_list>
#include <string_view>

namespace orvane {
namespace {

std::string size_text(std::uint64_t bytes, int decimals,
                      std::initializer_list<std::string_view> larger_units) {
  if (bytes < 1024) return fmt::format("{} B", bytes);
  const double parts = std::pow(10, decimals);
  double size = static_cast<double>(bytes) / 1024;
  std::string_view unit = "KiB";
  for (const std::string_view larger : larger_units) {
    // With 2 decimals 1048575 bytes are 1023.999 KiB, times 100 and rounded 102400: not below 1024
    // * 100, so it becomes 1.00 MiB and not 1024.00 KiB.
    if (std::round(size * parts) < 1024 * parts) break;  // as it would be shown
    size /= 1024;
    unit = larger;
  }
  return fmt::format("{:.{}f} {}", size, decimals, unit);
}

}  // namespace

std::string byte_size_text(std::uint64_t bytes) { return size_text(bytes, 2, {"MiB", "GiB"}); }
std::string short_byte_size_text(std::uint64_t bytes) {
  return size_text(bytes, 1, {"MiB", "GiB", "TiB"});
}

}  // namespace orvane
