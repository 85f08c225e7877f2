// Where slots are kept for each person, they lie in a folder that is called after them: _slots/u-anna/mood.md.
#pragma once

#include "core/caller.h"
#include "store/store.h"
#include "wiki/files.h"

namespace orvane::wiki {

// Somebody goes by another name now, and takes their slots along in all projects. Whatever has the new name
// already stays as it is. The pages follow with the next look through the files.
void rename_slot_folders(Store& store, Files& files, const ActorContext& from, const ActorContext& to);

}  // namespace orvane::wiki
