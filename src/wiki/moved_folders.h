// Folders of the wiki and the database that disagree about a project. It has moved or got another name on another
// machine, and a git client or a synchroniser has brought that along. Or it has moved here, and an editor that was
// open still saves to where it was.
#pragma once

#include "wiki/wiki.h"

namespace orvane::wiki {

// Another machine may have made a workspace of this name, too: both are one, under the older of their ids. Returns whether
// ours got the other's.
bool share_workspace(Wiki& wiki, const Scope& folder);

// Lets the project follow its folder, or what lies in the folder follow its project. Returns whether anything changed.
bool settle_folder(Wiki& wiki, const Scope& folder);

}  // namespace orvane::wiki
