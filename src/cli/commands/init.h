// `orvane init`: the data directory and a first configuration.
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command init_command();

}  // namespace orvane::cli
