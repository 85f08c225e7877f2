// Begins anew: wipes the memory, and leaves the settings.
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command reset_command();

}  // namespace orvane::cli
