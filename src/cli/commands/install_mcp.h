#pragma once

#include "cli/command.h"

namespace orvane::cli {

Command install_mcp_command();

}  // namespace orvane::cli
