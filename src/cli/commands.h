// Every command of the program, in the order in which help lists them.
#pragma once

#include <span>
#include <string_view>

#include "cli/command.h"

namespace orvane::cli {

struct CommandEntry {
  std::string_view name;
  Command (*declare)();
};

std::span<const CommandEntry> all_commands();

// The command of that name, or null. Only the one that is asked for is built.
const Command* find_command(std::string_view name);

}  // namespace orvane::cli
