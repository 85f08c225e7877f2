// `orvane user add-human`, `list`, `reset-password`, `disable`, `enable` and `patch`
#pragma once

#include <vector>

#include "cli/line/command.h"

namespace orvane::cli {

std::vector<Command> user_account_commands();

}  // namespace orvane::cli
