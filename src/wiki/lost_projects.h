// Projects whose directory is there, but not their row: a power cut took it, or somebody has brought the files
// along from elsewhere. The file _meta.md in each says which project it is.
#pragma once

#include "store/store.h"
#include "wiki/files.h"

namespace orvane::wiki {

// Makes them known again, with the ids that they had. Where a project of the same name or repository has taken
// their place since, it gets their pages; a page that says something else there lies in "recovered/" then.
//
// For the start of a server, before anybody writes. Returns how many there were. Those that make no sense are
// logged and left as they are.
int take_in_lost_projects(Store& store, Files& files);

}  // namespace orvane::wiki
