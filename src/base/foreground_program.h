// A program that takes our place for a while, as if its user had started it there.
#pragma once

#include <string>
#include <vector>

namespace orvane {

// It has our terminal, and whatever the shell has opened for us; `changes` as in ProgramOptions. Ctrl-C is for it alone:
// we stay until it has ended, and pass on when somebody ends us. When it stops (Ctrl-Z), so do we.
//
// Returns its status as a shell tells it: 128 and more for a signal. Throws std::system_error where it can't be started.
int run_in_foreground(const std::vector<std::string>& command, const std::vector<std::string>& changes);

// What this program itself was given, without its name.
std::vector<std::string> program_words();

}  // namespace orvane
