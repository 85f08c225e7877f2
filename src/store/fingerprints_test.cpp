/*
 * Fills an empty table through `update`, then removes, changes and adds one file each, and
 * compares what `all` reads back with the map that was handed in.
 */
#include "store/fingerprints.h"

#include <gtest/gtest.h>

#include "store/migrations.h"

namespace orvane {
namespace {

TEST(FingerprintsTest, OnlyWhatDiffersIsWritten) {
  db::Connection db(":memory:", db::Connection::Mode::create);
  migrations::run(db);
  const Scope scope{Uuid::generate(), Uuid::generate()};
  // The negative inode must come back as it was stored, with its sign.
  const WikiFileFingerprints first = {{{scope, "kept.md"}, {.length = 1, .inode = -1}},
                                      {{scope, "changed.md"}, {.length = 2}},
                                      {{scope, "gone.md"}, {.length = 3}}};
  fingerprints::update(db, {}, first);
  EXPECT_EQ(fingerprints::all(db), first);

  WikiFileFingerprints second = first;
  second.erase({scope, "gone.md"});
  second[{scope, "changed.md"}].ctime_nanos = 5;
  // Differs from "changed.md" in case only, so the two must stay separate rows.
  second[{scope, "Changed.md"}] = {};
  const int before = db.value<int>("SELECT total_changes()");
  fingerprints::update(db, fingerprints::all(db), second);
  // One row deleted, one replaced, one inserted. SQLite doesn't count the old row that a REPLACE
  // removes, and "kept.md" must cost nothing.
  EXPECT_EQ(db.value<int>("SELECT total_changes()") - before, 3);
  EXPECT_EQ(fingerprints::all(db), second);
}

}  // namespace
}  // namespace orvane
