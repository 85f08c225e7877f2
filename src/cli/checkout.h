// Which project an agent works on, by the directory that it works in.
#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "base/process_env.h"
#include "cli/marker.h"

namespace orvane::cli {

// That of the user's shell, also when the program runs in a container. Nothing when it is gone.
std::optional<std::filesystem::path> working_directory(const ProcessEnv& env);

// Where its files are from here: a container may have them at another path.
std::filesystem::path mounted_at(const std::filesystem::path& working_directory,
                                 const ProcessEnv& env);

struct ProjectNames {
  std::string workspace;
  std::string project;
};

// What the directory's marker file says (cli/marker.h), else the name of the repository's remote,
// else the directory's own name. Nothing where there is neither a marker nor a repository.
std::optional<ProjectNames> project_of_checkout(const std::filesystem::path& directory,
                                                const ProcessEnv& env);

// The marker that has a say in that. One in the home speaks for every directory that has none.
std::optional<marker::File> marker_of_checkout(const std::filesystem::path& directory,
                                               const ProcessEnv& env);

}  // namespace orvane::cli
