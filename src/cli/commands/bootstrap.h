#pragma once

#include "cli/command.h"

namespace orvane::cli {

Command bootstrap_command();

}  // namespace orvane::cli
