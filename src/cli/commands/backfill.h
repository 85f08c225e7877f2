// `orvane backfill`: what agents have written down of their sessions before orvane came.
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command backfill_command();

}  // namespace orvane::cli
