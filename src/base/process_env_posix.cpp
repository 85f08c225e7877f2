/*
 * Copies the process's environment into a ProcessEnv; entries without an equals sign are skipped.
 */
#include <unistd.h>

#include "base/process_env.h"

namespace orvane {

ProcessEnv ProcessEnv::capture() {
  ProcessEnv env{};
  for (char** entry = environ; entry && *entry; ++entry) {
    const std::string_view variable = *entry;
    // The first equals sign ends the name, so X=a=b keeps a=b as its value.
    const std::size_t equals = variable.find('=');
    if (equals == std::string_view::npos) continue;
    env.variables_.emplace_back(variable.substr(0, equals), variable.substr(equals + 1));
  }
  return env;
}

}  // namespace orvane
