#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

// Changes of pages that wait for a person's decision.
Command pending_writes_command();

}  // namespace orvane::cli
