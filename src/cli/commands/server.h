// `orvane server`: the servers that the command line knows by name.
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command server_command();

}  // namespace orvane::cli
