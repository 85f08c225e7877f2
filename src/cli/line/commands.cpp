/*
 * Finds commands by name and lists those that may come next, building each top-level command when
 * it is first asked for and keeping it until the program ends.
 */
#include "cli/line/commands.h"

#include <algorithm>
#include <deque>

namespace orvane::cli {

const Command* find_command(std::string_view name) {
  static std::deque<Command> declared;  // keeps its elements in place
  const auto made = std::ranges::find(declared, name, &Command::name);
  if (made != declared.end()) return &*made;
  const auto entry = std::ranges::find(all_commands(), name, &CommandEntry::name);
  return entry == all_commands().end() ? nullptr : &declared.emplace_back(entry->declare());
}

std::vector<CommandPath> commands_below(const CommandPath& path) {
  std::vector<CommandPath> result;
  const auto add = [&](const Command& command) { result.emplace_back(path).push_back(&command); };
  if (path.empty()) {
    // Listing the top level builds every command, so it costs more than finding one.
    for (const CommandEntry& entry : all_commands()) add(*find_command(entry.name));
  } else {
    for (const Command& member : path.back()->members) add(member);
  }
  return result;
}

}  // namespace orvane::cli
