// What posix_spawn takes for a command and its variables. The texts must outlive it.
#pragma once

#include <unistd.h>

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

extern char** environ;

namespace orvane {

struct SpawnWords {
  // `changes` as in ProgramOptions: "NAME=value" sets a variable, "NAME" takes it away.
  SpawnWords(const std::vector<std::string>& command, const std::vector<std::string>& changes,
             bool has_only_changes = false) {
    const auto pointer = [](const std::string& text) { return const_cast<char*>(text.c_str()); };
    const auto name_of = [](std::string_view entry) { return entry.substr(0, entry.find('=')); };
    std::ranges::transform(command, std::back_inserter(arguments), pointer);
    arguments.push_back(nullptr);
    for (char** entry = environ; *entry && !has_only_changes; ++entry)
      if (std::ranges::count(changes, name_of(*entry), name_of) == 0) environment.push_back(*entry);
    for (const std::string& change : changes)
      if (change.find('=') != change.npos) environment.push_back(pointer(change));
    environment.push_back(nullptr);
  }

  std::vector<char*> arguments;
  std::vector<char*> environment;
};

}  // namespace orvane
