// `orvane status`: whether memory works, on one screen.
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command status_command();

}  // namespace orvane::cli
