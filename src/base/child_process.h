// Other programs.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace orvane {

struct Finished {
  int status;  // as the program chose it; 128 and more: ended by that signal
  std::string output;
  std::string errors;
};

// Runs `command`, whose program is looked up on PATH. It gets our environment with these changes:
// "NAME=value" sets a variable, "NAME" takes it away. Throws std::system_error when it cannot be started.
Finished run_program(const std::vector<std::string>& command,
                     const std::vector<std::string>& changes = {}, std::string_view input = {});

// Starts `command` and leaves it alone: it goes on when this process ends, and also when the terminal or
// the group of this process is ended. It has neither input nor output; its errors go to the end of `log`.
void start_detached(const std::vector<std::string>& command, const std::filesystem::path& log,
                    const std::vector<std::string>& changes = {});

// This program. After an upgrade that is the new one, which has taken the place of ours.
std::filesystem::path program_path();

}  // namespace orvane
