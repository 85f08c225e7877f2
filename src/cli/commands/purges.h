/*
 * Declares the builders of the `purge-project` and `purge-session` commands.
 */
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command purge_project_command();
Command purge_session_command();

}  // namespace orvane::cli
