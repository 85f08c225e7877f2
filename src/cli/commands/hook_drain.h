// `orvane hook-drain`: hooks start it to bring in what they have left on the disk.
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command hook_drain_command();

}  // namespace orvane::cli
