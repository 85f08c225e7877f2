// An SQLite database of another program, to be read.
#pragma once

#include <filesystem>

#include "base/sqlite.h"

namespace orvane::db {

// The other may be writing into it. No files are left beside it.
Connection open_anothers(const std::filesystem::path& file);

}  // namespace orvane::db
