// Every command of the program, in the order in which help lists them.
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "cli/line/command_line.h"

namespace orvane::cli {

struct CommandEntry {
  std::string_view name;
  Command (*declare)();
  std::string_view topic{};  // under which help lists it and those that follow: cli-help-topic-...
};

// The table stands in cli/all_commands.cpp, which knows what this room does not.
std::span<const CommandEntry> all_commands();

// The command of that name, or null. Only the one that is asked for is built.
const Command* find_command(std::string_view name);

// The paths of the commands that may come next: all of the program's for an empty path.
std::vector<CommandPath> commands_below(const CommandPath& path);

}  // namespace orvane::cli
