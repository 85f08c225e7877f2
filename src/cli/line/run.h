// One run of the program, from its words to its exit status.
#pragma once

#include <span>
#include <string>

#include "base/process_env.h"

namespace orvane::cli {

// `words` are without the program's name.
int run(std::span<const std::string> words, const ProcessEnv& env);

}  // namespace orvane::cli
