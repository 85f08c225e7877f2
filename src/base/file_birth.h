#pragma once

#include <filesystem>
#include <optional>

#include "base/time.h"

namespace orvane::files {

// When the file was made, whatever was written into it since. Nothing where the file system does not keep that.
std::optional<Micros> birth(const std::filesystem::path& file);

}  // namespace orvane::files
