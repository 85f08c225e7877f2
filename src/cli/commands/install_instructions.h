// `orvane install-instructions`: puts a block on how to use the memory into a project's rules file.
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command install_instructions_command();

}  // namespace orvane::cli
