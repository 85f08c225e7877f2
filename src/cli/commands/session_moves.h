/*
 * Declares the commands that move sessions, reorganise them and audit contamination.
 */
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command move_session_command();
Command reorg_command();
Command audit_contamination_command();

}  // namespace orvane::cli
