/*
 * Declares the function that hands out one command of the command line.
 */
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command run_command();

}  // namespace orvane::cli
