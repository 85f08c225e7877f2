#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

// `orvane restore-page`: an earlier state of a page as its latest version.
Command restore_page_command();

}  // namespace orvane::cli
