/*
 * Declares the builder of a hidden command that needs no preparation.
 */
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command read_files_command();

}  // namespace orvane::cli
