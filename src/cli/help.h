// The text of `--help`, laid out from the declared commands.
#pragma once

#include <string>

#include "cli/command_line.h"

namespace orvane::cli {

// `width` is that of the terminal.
std::string help_text(const HelpRequest& request, const Localizer& localizer, std::size_t width);

}  // namespace orvane::cli
