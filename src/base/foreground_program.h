// A program that takes our place for a while, as if its user had started it there.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace orvane {

// It has our terminal, and whatever the shell has opened for us; `changes` as in ProgramOptions. Ctrl-C is for it alone:
// we stay until it has ended, and pass on what another process sends us. When it stops (Ctrl-Z), so do we.
//
// Returns its status as a shell tells it: 128 and more for a signal. Throws std::system_error where it can't be started.
int run_in_foreground(const std::vector<std::string>& command, const std::vector<std::string>& changes);

// What a program was given, without its name: this one, or that of a process id. Nothing where there is no telling.
std::vector<std::string> program_words(const std::string& process = "self");
// All accounts of a machine see these words as long as the program runs. `keep_own_words` says where ours stand, which main
// is told; from then on `hide_own_word` puts stars in the place of a secret among them.
void keep_own_words(std::span<char* const> words);
void hide_own_word(std::string_view secret);

// Whether the process has started others that still run.
bool runs_others(const std::string& process);
// Whether there is none of that id any more.
bool has_ended(const std::string& process);
// Containers and sandboxes count their processes anew: the name of such a count, and nothing for that of the machine.
std::string process_space();

}  // namespace orvane
