// Fetches all that a running server keeps, in one file.
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command backup_command();

}  // namespace orvane::cli
