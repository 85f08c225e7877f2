// `orvane hook`: takes one event of a coding agent's session.
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command hook_command();

}  // namespace orvane::cli
