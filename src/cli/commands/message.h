/*
 * Declares the command group for messages between projects.
 */
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command message_command();

}  // namespace orvane::cli
