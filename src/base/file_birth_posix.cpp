/*
 * Asks statx when a file was made, and joins that to device and inode as a lasting id, since an
 * inode number alone may be used again after a deletion.
 */
#include <fcntl.h>
#include <sys/stat.h>

#include "base/file_birth.h"

#include <fmt/format.h>

#include "base/files.h"

namespace orvane::files {

std::optional<Micros> birth(const std::filesystem::path& file) {
#ifdef STATX_BTIME
  struct statx status {};
  // The call can succeed without knowing the birth; only the mask tells.
  if (statx(AT_FDCWD, file.c_str(), 0, STATX_BTIME, &status) == 0 && (status.stx_mask & STATX_BTIME) != 0)
    return status.stx_btime.tv_sec * micros_per_second + status.stx_btime.tv_nsec / 1000;
#endif
  return std::nullopt;
}

std::string lasting_id(const std::filesystem::path& file) {
  const auto id = file_at(file);
  const auto born = birth(file);
  return id && born ? fmt::format("{}:{}:{}", id->device, id->inode, *born) : "";
}

}  // namespace orvane::files
