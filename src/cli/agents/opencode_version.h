// OpenCode's two major versions keep plug-ins and servers in different places and forms. Which one
// is installed only the program itself can say.
#pragma once

#include "base/process_env.h"
#include "cli/agents/table.h"

namespace orvane::cli::agents {

// The row for the OpenCode that is installed, in the place of the one for its first version; every
// other row comes back as it is. Throws ConfigError when there is no telling.
const Agent& for_installed_version(const Agent& agent);

}  // namespace orvane::cli::agents
