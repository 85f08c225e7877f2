// `orvane setup-agent`: hooks for an agent on a machine without this program, such as the host of
// the container that runs it.
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command setup_agent_command();

}  // namespace orvane::cli
