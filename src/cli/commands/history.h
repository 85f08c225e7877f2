#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

// `orvane checkpoints`: the latest commits in the wiki's history.
Command checkpoints_command();

// `orvane commit`: a new one, of what has changed.
Command commit_command();

}  // namespace orvane::cli
