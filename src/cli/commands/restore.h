// Puts a backup in the place of the present memory.
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command restore_command();

}  // namespace orvane::cli
