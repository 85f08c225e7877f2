// `orvane auth`: who may use this machine's server, and the user's sign-ins at other services.
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command auth_command();

}  // namespace orvane::cli
