/*
 * Declares the factory that the command line uses for restoring agent assets.
 */
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command restore_agents_command();

}  // namespace orvane::cli
