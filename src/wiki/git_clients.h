// Programs of others that change the wiki's history.
#pragma once

#include <filesystem>

namespace orvane::wiki {

// Whether somebody pulls, merges or rebases there just now. Git reads the branch and the index first, and writes them
// seconds later, once the network has answered. A commit in between leaves it with half a merge, from which it takes
// files back that were written meanwhile; and it locks nothing until the end.
bool is_git_pulling(const std::filesystem::path& root);

}  // namespace orvane::wiki
