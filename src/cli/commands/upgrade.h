// Puts another release in the place of this program.
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command upgrade_command();
// Hidden: what the new program does after that, since it knows best how its hooks look.
Command upgrade_refresh_hooks_command();

}  // namespace orvane::cli
