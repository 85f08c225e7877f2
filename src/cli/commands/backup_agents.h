#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command backup_agents_command();

}  // namespace orvane::cli
