// The environment in which an agent works.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "cli/line/invocation.h"

namespace orvane::cli {

struct EnvironmentChoice {
  std::optional<std::string> profile{};            // [run.profiles.<name>]
  std::optional<std::filesystem::path> file{};     // KEY=VALUE on each line
  std::vector<std::string> entries{};              // KEY=VALUE
};

// Puts all of it into our own environment, which the agent gets: where it keeps its sessions depends on that. The last one
// that names a variable counts. Throws for what is no such entry, with the line where it stands. Returns the variables' names.
std::vector<std::string> prepare_environment(const EnvironmentChoice& choice, const Invocation& invocation);

}  // namespace orvane::cli
