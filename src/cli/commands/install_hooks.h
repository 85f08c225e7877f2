#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command install_hooks_command();

}  // namespace orvane::cli
