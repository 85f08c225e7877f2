// What the system says of a file, in the form in which git's index notes it: a file whose state is
// the noted one need not be read again. For the modules of the wiki's history only.
#pragma once

#include <filesystem>
#include <git2.h>

#include "base/files.h"

namespace orvane::wiki {

struct FileState {
  files::Kind kind = files::Kind::missing;
  std::uint64_t size = 0;   // git notes its last 32 bits only
  git_index_entry noted{};  // without the path and the content's id

  bool is_as(const git_index_entry& before) const;
};

// Follows no link at the path's end. Throws std::system_error when the path can't be looked at.
FileState state_of(const std::filesystem::path& path);

}  // namespace orvane::wiki
