#pragma once

#include "cli/command.h"

namespace orvane::cli {

Command user_command();

}  // namespace orvane::cli
