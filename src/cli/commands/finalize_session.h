// `orvane finalize-session`: ends sessions whose agents never said that they ended.
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command finalize_session_command();

}  // namespace orvane::cli
