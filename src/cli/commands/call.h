// `orvane call`: one tool call from a shell.
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command call_command();

}  // namespace orvane::cli
