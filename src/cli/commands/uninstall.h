#pragma once

#include "cli/command.h"

namespace orvane::cli {

Command uninstall_command();

}  // namespace orvane::cli
