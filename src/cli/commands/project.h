/*
 * Offers the `project` group of commands to the rest of the program.
 */
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command project_command();

}  // namespace orvane::cli
