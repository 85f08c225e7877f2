// `orvane call`: one tool call from a shell.
#pragma once

#include "cli/command.h"

namespace orvane::cli {

Command call_command();

}  // namespace orvane::cli
