// `orvane forget-sweep`: forgets what nobody has read for long.
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command forget_sweep_command();

}  // namespace orvane::cli
