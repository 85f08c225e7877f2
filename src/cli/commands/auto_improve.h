#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

// Has one ended session reviewed now.
Command auto_improve_command();
// How that has fared.
Command auto_improve_report_command();

}  // namespace orvane::cli
