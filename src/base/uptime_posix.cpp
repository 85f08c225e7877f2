#include <ctime>

#include "base/uptime.h"

namespace orvane {

Micros uptime() {
#ifdef CLOCK_BOOTTIME
  constexpr clockid_t clock = CLOCK_BOOTTIME;
#else
  constexpr clockid_t clock = CLOCK_MONOTONIC;  // stands still only where the machine sleeps on Linux
#endif
  timespec time{};
  clock_gettime(clock, &time);
  return time.tv_sec * micros_per_second + time.tv_nsec / 1000;
}

}  // namespace orvane
