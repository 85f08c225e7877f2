// `orvane repair-backfill-timestamps`: imported sessions get the times of their transcripts.
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command repair_backfill_timestamps_command();

}  // namespace orvane::cli
