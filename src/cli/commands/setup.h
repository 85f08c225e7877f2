/*
 * Declares the function that builds the setup command.
 */
#pragma once

#include "cli/command.h"

namespace orvane::cli {

Command setup_command();

}  // namespace orvane::cli
