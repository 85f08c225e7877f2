#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

// `orvane delete-page`: removes one page of the wiki.
Command delete_page_command();

}  // namespace orvane::cli
