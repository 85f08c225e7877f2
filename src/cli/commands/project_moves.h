/*
 * Declares five functions without parameters that each return one `Command` by value.
 */
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command list_projects_command();
Command rename_project_command();
Command move_project_command();
Command merge_project_command();
Command repair_split_command();

}  // namespace orvane::cli
