#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

// Asks to which project a checkout belongs, and writes that into its marker file. Never over one that is there.
Command project_init_command();

}  // namespace orvane::cli
