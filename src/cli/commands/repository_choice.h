// For commands that look into a repository: the one of `--repo`, or that around the working
// directory.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "cli/line/invocation.h"
#include "cli/server/command_scope.h"
#include "store/pages/source_files.h"

namespace orvane::cli {

struct RepositoryArgs {
  std::optional<std::filesystem::path> repo;
  std::optional<std::string> workspace;
  std::optional<std::string> project;
};

// A directory in a repository, as this program reads it. Nothing outside of one; throws when
// `--repo` names such a place.
std::optional<std::filesystem::path> chosen_repository(const RepositoryArgs& args,
                                                       const Invocation& invocation);

// The project's pages that say which files they describe.
std::vector<DescribingPage> fetch_describing_pages(ServerClient& server, const CommandScope& scope,
                                                   const Invocation& invocation);

}  // namespace orvane::cli
