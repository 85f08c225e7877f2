// Other programs that run to their end.
#pragma once

#include <string>
#include <vector>

namespace orvane {

struct Finished {
  int status;  // as the program chose it; 128 and more: ended by that signal
  std::string output;
  std::string errors;
};

// Runs `command`, whose program is looked up on PATH, without input. It gets our environment with
// these changes: "NAME=value" sets a variable, "NAME" takes it away. Throws std::system_error when it
// cannot be started.
Finished run_program(const std::vector<std::string>& command,
                     const std::vector<std::string>& changes = {});

}  // namespace orvane
