// The events of a project's sessions as people find them beside its pages, a file for each month. Nothing
// depends on it.
#pragma once

#include <functional>
#include <mutex>
#include <string>
#include <vector>

#include "core/scope.h"
#include "store/projects/file_moves.h"
#include "store/sessions/purge.h"
#include "wiki/files.h"

namespace orvane::wiki {

using LedgerEvent = sessions::PurgedEvent;

// Nothing is noted while somebody has this: for whoever moves the folders of projects.
[[nodiscard]] std::unique_lock<std::mutex> hold_events();

// Where the project was when the event was stored: it gets to where that is now, if it is still there.
void note_event(Files& files, const Scope& project, const LedgerEvent& event);
// Takes those of a session out again, and notes them where it is now, if anywhere. `has_row` says whether an event of that
// time is in the database.
void move_events(Files& files, const file_moves::Move& move, const std::function<bool(Micros at)>& has_row);

}  // namespace orvane::wiki
