#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command api_key_command();

}  // namespace orvane::cli
