#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

// `orvane handoffs`: what agents left in a project for the next ones.
Command handoffs_command();

}  // namespace orvane::cli
