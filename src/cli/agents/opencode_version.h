// OpenCode's two major versions keep plug-ins and servers in different places and forms. Which one
// is installed only the program itself can say.
#pragma once

#include <filesystem>

#include "base/process_env.h"
#include "cli/agents/table.h"

namespace orvane::cli::agents {

// The row for the OpenCode that is installed, in the place of the one for its first version; every
// other row comes back as it is. Throws ConfigError when there is no telling.
const Agent& for_installed_version(const Agent& agent);

// The one for this program. Asked once: it takes longer to answer than all else that starts it. Never fails.
const Agent& for_version_of(const std::filesystem::path& program, const std::filesystem::path& data_dir);

}  // namespace orvane::cli::agents
