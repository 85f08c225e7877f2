// What has changed in a checkout of the user's: which files, and whether those that pages describe
// are still as they were then.
//
// For the command line: the server may be on another machine. Only reads, and runs nothing that the
// repository's settings name, so it doesn't matter whose the checkout is.
#pragma once

#include <filesystem>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "store/pages/source_files.h"

namespace orvane::checkout_diff {

// Without a base: what is not committed yet, or else what the last commit changed. The base is a
// revision, or a range (`a..b`, `a...b`). Throws an InvalidRevision, or what the git library says.
// A file that was moved counts with both of its paths.
std::vector<std::string> changed_files(const std::filesystem::path& directory,
                                       const std::optional<std::string>& base);

struct InvalidRevision : std::runtime_error {
  InvalidRevision(std::string_view given, const std::string& reason)
      : std::runtime_error(reason), revision(given) {}
  std::string revision;
};

// By page, file and commit. What can't be judged is left out, such as commits that this clone does
// not have.
std::vector<SourceDrift> drift(const std::filesystem::path& directory,
                               const std::vector<DescribingPage>& pages);

}  // namespace orvane::checkout_diff
