// orvane backfill-session-summaries
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command backfill_session_summaries_command();

}  // namespace orvane::cli
