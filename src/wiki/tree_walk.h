// Looking at the wiki's files for its history, past everything that cannot be looked at: that is
// reported, and holds up no other file. For the modules of the wiki's history only.
#pragma once

#include <functional>
#include <string>

#include "wiki/file_state.h"
#include "wiki/history_health.h"

namespace orvane::wiki {

// Does something with one file. What the system or the wiki refuses leaves the file out; failures
// of git concern all files, and are thrown.
void attempt(const std::string& path, HistoryHealth& health, const std::function<void()>& action);

// Visits what is in a directory and below it, but no directories. Other repositories are left out
// with all that they hold.
void walk(const std::filesystem::path& root, const std::string& directory, HistoryHealth& health,
          const std::function<void(const std::string& path, const FileState& state)>& visit);

}  // namespace orvane::wiki
