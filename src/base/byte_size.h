// Sizes as people read them.
#pragma once

#include <cstdint>
#include <string>

namespace orvane {

// "512 B", "1.50 KiB", "5120.00 GiB"
std::string byte_size_text(std::uint64_t bytes);
// The same for reports with many of them: "1.5 KiB", "5.0 TiB".
std::string short_byte_size_text(std::uint64_t bytes);

}  // namespace orvane
