// `orvane compact`: gives free pages of the database back to the disk.
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command compact_command();

}  // namespace orvane::cli
