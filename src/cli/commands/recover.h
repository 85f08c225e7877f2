// `orvane recover`: brings in what agents have reported while the server was away, and says so.
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command recover_command();

}  // namespace orvane::cli
