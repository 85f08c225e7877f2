/*
 * Raises the soft limit of open files towards 65536, as far as the hard limit lets it, and never
 * lowers it.
 */
#include <sys/resource.h>

#include <algorithm>

#include "base/descriptors.h"

namespace orvane {

std::size_t raise_descriptor_limit() {
  constexpr rlim_t enough = 65536;
  rlimit limit{};
  if (::getrlimit(RLIMIT_NOFILE, &limit) != 0) return 256;  // the fewest of any system
  if (limit.rlim_cur >= enough) return limit.rlim_cur;
  const rlim_t before = limit.rlim_cur;
  // A hard limit of 4096 gives 4096; one of 1048576 gives 65536.
  limit.rlim_cur = std::max(before, std::min(limit.rlim_max, enough));
  return ::setrlimit(RLIMIT_NOFILE, &limit) == 0 ? limit.rlim_cur : before;
}

}  // namespace orvane
