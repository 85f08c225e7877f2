#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command bootstrap_command();

}  // namespace orvane::cli
