// The schema of the database, as a history of numbered steps that every database has gone through.
#pragma once

#include "base/sqlite.h"

namespace orvane::migrations {

// Applies what the database lacks. Foreign keys must be off.
void run(db::Connection& db);

}  // namespace orvane::migrations
