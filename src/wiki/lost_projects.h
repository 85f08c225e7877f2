// Projects whose directory is there, but not their row: a power cut took it, or somebody has brought the files
// along from elsewhere. The file _meta.md in each says which project it is.
#pragma once

#include "wiki/wiki.h"

namespace orvane::wiki {

// Makes them known again, with the ids that they had. Where a project of the same name or repository has taken
// their place since, it gets their pages; a page that says something else there lies in "recovered/" then. That
// is for the start of a server, before anybody writes; later on, such projects wait for the next one.
//
// Projects that have only moved are settled too: see moved_folders.h.
//
// Returns how many it took in. Those that make no sense are logged and left as they are.
enum class Namesakes { get_the_pages, wait };
int take_in_lost_projects(Wiki& wiki, Namesakes namesakes = Namesakes::get_the_pages);
// The one whose directory this is. Returns whether it was lost, and can be read now.
bool take_in_lost_project(Wiki& wiki, const Scope& scope, Namesakes namesakes);

}  // namespace orvane::wiki
