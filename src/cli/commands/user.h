#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command user_command();

}  // namespace orvane::cli
