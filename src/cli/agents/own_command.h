// This program as people type it in a shell, so that they can copy what we advise.
#pragma once

#include <string>
#include <vector>

#include "base/process_env.h"
#include "cli/line/command_line.h"

namespace orvane::cli {

// "orvane", or its path where no shell finds it by name. Options that choose an installation
// follow: without them the command would work on another one.
std::string own_command(const GlobalOptions& globals, const ProcessEnv& env);

// The same to start it ourselves: the words in front of the other command's.
std::vector<std::string> own_words(const GlobalOptions& globals);

}  // namespace orvane::cli
