// Makes a lost database anew from the wiki's files, as the next start of the server would.
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command reindex_command();

}  // namespace orvane::cli
