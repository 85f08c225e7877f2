// How long the machine has been up, asleep or not: unlike the clock of the day, nobody sets it.
#pragma once

#include "base/time.h"

namespace orvane {

Micros uptime();

}  // namespace orvane
