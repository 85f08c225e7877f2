// Some data follows from other rows and is written along with them. What an older program or a
// change by hand left out is filled in by a pass over the table when the store opens. A watermark
// keeps that pass from reading the whole table every time.
#pragma once

#include <cstdint>
#include <string_view>

#include "base/sqlite.h"
#include "core/sanitize.h"

namespace orvane::backfills {

// All rows up to this row id are done: the pass called `name` looks only at those above it.
// Triggers lower it when a row's derived data is lost.
std::int64_t watermark(db::Connection& db, std::string_view name);

// To be called when the pass is through: all rows that `table` now has are done.
void raise_watermark(db::Connection& db, std::string_view name, std::string_view table);

// Makes pages and observations found by Chinese, Japanese, Korean and Arabic words that are not
// yet. Returns how many there were.
int index_cjk_words(db::Connection& db);

// Takes secrets out of all versions of pages, once: until a certain program, what people wrote into
// their files was stored as it was. Returns how many versions held some.
int remove_secrets(db::Connection& db, const Sanitizer& sanitizer);

}  // namespace orvane::backfills
