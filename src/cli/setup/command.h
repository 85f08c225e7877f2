#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command setup_command();

}  // namespace orvane::cli
