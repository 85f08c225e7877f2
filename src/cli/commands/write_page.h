#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

// `orvane write-page`: a page of the wiki in place of the one at its path.
Command write_page_command();

// How commands show the id of a page's version.
std::string short_page_id(std::string_view id);

}  // namespace orvane::cli
