// Which project an agent works on, by the directory that it works in.
#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "base/process_env.h"

namespace orvane::cli {

// That of the user's shell, also when the program runs in a container. Nothing when it is gone.
std::optional<std::filesystem::path> working_directory(const ProcessEnv& env);

struct ProjectNames {
  std::string workspace;
  std::string project;
};

// What the directory's marker file says (cli/marker.h), else the name of the repository's remote,
// else the directory's own name. Nothing where there is neither a marker nor a repository.
std::optional<ProjectNames> project_of_checkout(const std::filesystem::path& directory,
                                                const ProcessEnv& env);

}  // namespace orvane::cli
