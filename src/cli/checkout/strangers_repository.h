// Repositories that anybody may have made, and that an agent in a sandbox may have changed: what their settings and
// links lead to is not always the user's wish.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "base/child_process.h"

namespace orvane::cli {

// Whether the .git in `root` leads to a repository that knows nothing of this checkout.
bool is_of_another_repository(const std::filesystem::path& root);

// Asks the user's own git. It starts nothing that the repository names, fetches nothing, and looks at no files but those of
// the checkout around `directory`.
Finished ask_git(const std::filesystem::path& directory, const std::vector<std::string>& words, ProgramOptions options = {});

}  // namespace orvane::cli
