/*
 * Declares the function that builds the show command.
 */
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command show_command();

}  // namespace orvane::cli
