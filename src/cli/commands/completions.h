// `orvane completions`: scripts with which shells complete command lines of orvane.
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command completions_command();

}  // namespace orvane::cli
