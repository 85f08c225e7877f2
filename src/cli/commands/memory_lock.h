// For commands that replace or remove the memory beneath a server.
#pragma once

#include <string_view>

#include "base/file_lock.h"
#include "cli/line/invocation.h"

namespace orvane::cli {

// No server runs on the data directory, and none starts as long as this is held. Agents may be
// open: what their hooks report waits meanwhile. Throws where a server runs, and says how it is
// stopped. `command` is the one that refuses.
FileLock lock_memory(const Invocation& invocation, std::string_view command);

}  // namespace orvane::cli
