// The text of `--help`, laid out from the declared commands.
#pragma once

#include <string>

#include "cli/line/command_line.h"

namespace orvane::cli {

// `width` is that of the terminal.
std::string help_text(const HelpRequest& request, const Localizer& localizer, std::size_t width);

// What a command does, and what one of its arguments is for, in short. The empty path is the program;
// the global arguments are its own.
std::string about(const CommandPath& path, const Localizer& localizer);
std::string about(const CommandPath& path, const Argument& argument, const Localizer& localizer);
// What a list says of a command: a few words, or the beginning, up to where it explains itself.
std::string brief(const CommandPath& path, const Localizer& localizer);
std::string first_clause(std::string text);

}  // namespace orvane::cli
