#pragma once

#include "cli/command.h"

namespace orvane::cli {

Command project_command();

}  // namespace orvane::cli
