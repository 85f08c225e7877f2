// Takes files out of all commits of the wiki's history, for people who want something gone. For History only.
#pragma once

#include <filesystem>
#include <set>
#include <string>

namespace orvane::wiki {

// Files or folders; a name "*" stands for any. The folder of a project goes with those where it lay
// before. Commits that were about nothing else go too, and what nobody needs any more leaves the
// disk. All commits after the first with such a file get new ids. Throws while another client is at
// work, and where it fails, leaves the history as it was.
void forget_in_history(const std::filesystem::path& root, const std::set<std::string>& paths);

}  // namespace orvane::wiki
