// Fetches the pages of a project in a form that other programs read.
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command export_okf_command();

}  // namespace orvane::cli
