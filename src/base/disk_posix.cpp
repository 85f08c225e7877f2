/*
 * Asks statvfs for the flags of the mount; a failed call gives false.
 */
#include <sys/statvfs.h>

#include "base/disk.h"

namespace orvane {

bool is_on_read_only_disk(const std::filesystem::path& path) {
  struct statvfs disk {};
  return ::statvfs(path.c_str(), &disk) == 0 && (disk.f_flag & ST_RDONLY);
}

}  // namespace orvane
