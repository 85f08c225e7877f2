// What agents have done in the workstreams of `orvane run`.
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command workstreams_command();
Command rename_workstream_command();
Command workstream_search_command();

}  // namespace orvane::cli
