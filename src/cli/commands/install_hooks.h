#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command install_hooks_command();

// Writes the hooks that agents of this machine have anew, as this program writes them. Each agent keeps its server and
// whatever else was chosen for it. Returns how many could not be written: those stay as they are.
int refresh_installed_hooks(Invocation& invocation);

}  // namespace orvane::cli
