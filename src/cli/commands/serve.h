#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

// `orvane serve`: the server, from its start to its orderly end.
Command serve_command();

}  // namespace orvane::cli
