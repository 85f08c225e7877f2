// Going back to a workstream, from anywhere.
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command resume_command();
Command continue_command();

}  // namespace orvane::cli
