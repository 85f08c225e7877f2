// Projects whose directory is there, but not their row: a power cut took it, or somebody has brought the files
// along from elsewhere. The file _meta.md in each says which project it is.
#pragma once

#include "wiki/wiki.h"

namespace orvane::wiki {

// Makes them known again, with the ids that they had. A project of the same name or repository that is here already
// becomes one with it; what both say of a page in different words lies in "recovered/" then.
//
// Machines that share a wiki have often worked alone before, and each has made its own "shop" in its own "default".
// The older id is that of both. So each of them decides alike, and none moves the files back.
//
// Projects that have only moved are settled too: see moved_folders.h.
//
// Returns how many it took in. Those that make no sense are logged and left as they are. Where files would have to move
// while somebody merges, they wait for the next look.
int take_in_lost_projects(Wiki& wiki);
// The one whose directory this is. Returns whether it was lost, and can be read now.
bool take_in_lost_project(Wiki& wiki, const Scope& scope);

}  // namespace orvane::wiki
