#pragma once

#include "cli/command.h"

namespace orvane::cli {

Command backup_agents_command();

}  // namespace orvane::cli
