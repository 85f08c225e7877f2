// Whether a checkout is captured that has no `.orvane.toml`. Kept in the data directory: every hook
// of this machine goes by it, whichever agent runs it.
#pragma once

#include <filesystem>

#include "base/record.h"

namespace orvane::cli {

enum class CaptureMode { denylist, allowlist };
const record::Names& names_of(CaptureMode);

CaptureMode stored_capture_mode(const std::filesystem::path& data_dir);
void store_capture_mode(const std::filesystem::path& data_dir, CaptureMode mode);

}  // namespace orvane::cli
