/*
 * Keeps the capture mode as one word in the file `capture-mode` of the data directory.
 */
#include "cli/settings/capture_mode.h"

#include <fmt/format.h>

#include "base/files.h"
#include "base/text.h"

namespace orvane::cli {

const record::Names& names_of(CaptureMode) {
  using enum CaptureMode;
  static const record::Names names("CaptureMode",
                                   {{denylist, "denylist"}, {allowlist, "allowlist"}});
  return names;
}

CaptureMode stored_capture_mode(const std::filesystem::path& data_dir) {
  const auto mode = files::read_trimmed(data_dir / "capture-mode");
  // A missing file or an unknown word means `denylist`. Case and surrounding blanks don't matter,
  // so "AllowList" with a line break is still `allowlist`.
  return mode && text::equal_ignoring_ascii_case(*mode, "allowlist") ? CaptureMode::allowlist
                                                                     : CaptureMode::denylist;
}

void store_capture_mode(const std::filesystem::path& data_dir, CaptureMode mode) {
  files::replace(data_dir / "capture-mode", fmt::format("{}\n", record::name(mode)));
}

}  // namespace orvane::cli
