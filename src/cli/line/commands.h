// Every command of the program.
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "cli/line/command_line.h"

namespace orvane::cli {

struct CommandEntry {
  std::string_view name;
  Command (*declare)();
};

// This, help_topics and is_agent stand in cli/all_commands.cpp, which knows what this room does not.
std::span<const CommandEntry> all_commands();

// How help lists them, by what people want to do. Those that stand nowhere here come last.
struct Topic {
  std::string_view name;      // of the heading: cli-help-topic-...
  std::string_view commands;  // with blanks between them
};
std::span<const Topic> help_topics();

// Whether `orvane run` starts one of that name.
bool is_agent(std::string_view name);

// The command of that name, or null. Only the one that is asked for is built.
const Command* find_command(std::string_view name);

// The paths of the commands that may come next: all of the program's for an empty path.
std::vector<CommandPath> commands_below(const CommandPath& path);

}  // namespace orvane::cli
