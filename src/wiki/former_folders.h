// Where projects lay before, as the wiki's history tells it. Machines that share the wiki have had folders of their own
// for one project, and the database knows only those that this machine has moved.
#pragma once

#include <set>
#include <string>

#include "wiki/git.h"

namespace orvane::wiki {

// Folders of projects that the latest commit has no more, and whose last files were for the most part also in one of
// these. Each as "<workspace>/<project>".
std::set<std::string> former_folders(git_repository* repository, const std::set<std::string>& folders);

}  // namespace orvane::wiki
