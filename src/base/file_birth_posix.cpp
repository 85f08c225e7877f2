#include <fcntl.h>
#include <sys/stat.h>

#include "base/file_birth.h"

namespace orvane::files {

std::optional<Micros> birth(const std::filesystem::path& file) {
#ifdef STATX_BTIME
  struct statx status {};
  if (statx(AT_FDCWD, file.c_str(), 0, STATX_BTIME, &status) == 0 && (status.stx_mask & STATX_BTIME) != 0)
    return status.stx_btime.tv_sec * micros_per_second + status.stx_btime.tv_nsec / 1000;
#endif
  return std::nullopt;
}

}  // namespace orvane::files
