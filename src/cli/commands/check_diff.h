// `orvane check-diff`: pages to look at again, since the files that they describe have changed.
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command check_diff_command();

}  // namespace orvane::cli
