// `orvane auth`: who may use this machine's server.
#pragma once

#include "cli/command.h"

namespace orvane::cli {

Command auth_command();

}  // namespace orvane::cli
