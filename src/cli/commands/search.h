#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

// `orvane search`: pages of the wiki that answer a question.
Command search_command();

// `orvane recent`: pages that changed last.
Command recent_command();

}  // namespace orvane::cli
