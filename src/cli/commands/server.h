// `orvane server`: the servers that the command line knows by name.
#pragma once

#include "cli/command.h"

namespace orvane::cli {

Command server_command();

}  // namespace orvane::cli
