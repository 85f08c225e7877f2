// Which project an agent works on, by the directory that it works in.
#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "base/process_env.h"
#include "cli/marker.h"
#include "core/repository_identity.h"

namespace orvane::cli {

// That of the user's shell, also when the program runs in a container. Nothing when it is gone.
std::optional<std::filesystem::path> working_directory(const ProcessEnv& env);

// Where its files are from here: a container may have them at another path.
std::filesystem::path mounted_at(const std::filesystem::path& working_directory,
                                 const ProcessEnv& env);

// Read without the git library: it would add a millisecond to every start, and refuses checkouts
// that belong to another user, as they often do in containers.
struct Repository {
  std::filesystem::path root;      // of the working tree
  std::filesystem::path metadata;  // what all working trees of the repository share
};
// The one around the directory.
std::optional<Repository> find_repository(std::filesystem::path directory);
std::optional<RepositoryIdentity> identity_by_remote(const Repository& repository);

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
