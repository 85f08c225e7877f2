// The schema of the database, as a history of numbered steps that every database has gone through.
//
// To change the schema, add an entry to the list in migrations.cpp and its file in schema/. A file
// that has shipped stays as it is, comments included: each database remembers the checksums of its
// steps and is refused when they differ.
#pragma once

#include "base/sqlite.h"

namespace orvane::migrations {

// The last step that this program knows.
int newest_version();

// The last step that the database has gone through; 0 for one that is not ours.
int applied_version(db::Connection& db);

// Applies all that the database lacks, or nothing. Foreign keys must be off. A database whose
// history is not a beginning of ours is refused.
void run(db::Connection& db);

// Fills in what an older program left out, each time a store opens. It stands in care/completion.cpp, which
// knows the rooms that this folder's own files don't.
void complete_data(db::Connection& db);

}  // namespace orvane::migrations
