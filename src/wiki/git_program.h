// The git program, for repositories in a format that the library does not read: a person's newer
// client may have changed it. Commit messages and page paths get onto its command line where they
// cannot be taken for options; nothing else that callers write does.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "wiki/files.h"
#include "wiki/history.h"

namespace orvane::wiki::git_program {

bool is_installed();

// Commits every change in the tree.
std::optional<std::string> commit(const Files& files, const std::string& message,
                                  HistoryHealth& health);

// Packs the history beside the work once that is worth it: each commit adds a file for every
// directory on the way to a changed page, with the names of all that is in it, and the library never
// packs. Nothing happens without the program.
void pack(const Files& files, const std::stop_token& stop);

std::string read(const Files& files, const std::string& revision, const std::string& path);

std::vector<History::Entry> log(const Files& files, std::size_t limit, const std::string& path);

}  // namespace orvane::wiki::git_program
