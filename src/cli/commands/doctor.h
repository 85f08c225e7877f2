#pragma once

#include "cli/command.h"

namespace orvane::cli {

Command doctor_command();

}  // namespace orvane::cli
