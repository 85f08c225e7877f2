// A copy of the database as it is at one moment, while others read and write it.
#pragma once

#include <filesystem>

#include "base/sqlite.h"

namespace orvane {

// Into a new private file. Inside `Store::read`: what is written meanwhile is not in the copy, and
// does not make it begin anew. Throws db::Error, also for a full disk.
void copy_database(db::Connection& db, const std::filesystem::path& copy);

}  // namespace orvane
