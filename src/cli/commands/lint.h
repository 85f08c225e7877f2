// `orvane lint`: looks through a project's wiki for what is outdated, said twice, broken or
// disputed.
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command lint_command();

}  // namespace orvane::cli
