#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

// `orvane read-page`: a page of the wiki, as text or with all that is known of it.
Command read_page_command();

}  // namespace orvane::cli
