// `orvane embed`: gives vectors to pages that have none yet.
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command embed_command();

}  // namespace orvane::cli
