#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "base/time.h"

namespace orvane::files {

// When the file was made, whatever was written into it since. Nothing where the file system does not keep that.
std::optional<Micros> birth(const std::filesystem::path& file);

// Stays with a file or folder that is moved on its disk, and is never given to another one. Empty where the file system does
// not tell.
std::string lasting_id(const std::filesystem::path& file);

}  // namespace orvane::files
