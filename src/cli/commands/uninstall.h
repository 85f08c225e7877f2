/*
 * Offers the command that takes orvane out of agents again.
 */
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command uninstall_command();

}  // namespace orvane::cli
