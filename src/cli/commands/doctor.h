/*
 * Declares the command that diagnoses an installation, broken configuration included.
 */
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command doctor_command();

}  // namespace orvane::cli
