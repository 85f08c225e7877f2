// `orvane curator`: what a project's wiki could do without.
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command curator_command();

}  // namespace orvane::cli
