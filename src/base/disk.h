#pragma once

#include <filesystem>

namespace orvane {

// Whether the disk takes no changes: Linux makes it so after an error. No where there is no telling.
bool is_on_read_only_disk(const std::filesystem::path& path);

}  // namespace orvane
