/*
 * Tries the archive on a real data directory in a temporary folder, with a database and one wiki
 * page. The tests pack, change something, pack again or let time pass, and then look at what lies
 * in the folder for archives. kept() lists everything there, hidden names too, so an unfinished
 * archive that was left behind would show up as well.
 */
#include "wiki/migration_archive.h"

#include <gtest/gtest.h>

#include "base/files.h"
#include "base/sqlite.h"
#include "base/test_directory.h"
#include "store/store.h"

namespace orvane::backup {
namespace {

namespace fs = std::filesystem;

struct MigrationArchiveTest : testing::Test {
  // Must stay before the two paths, which are made from it in the order of declaration.
  TestDirectory directory;
  const fs::path data = directory.path() / "data";
  const fs::path home = directory.path() / "home";

  MigrationArchiveTest() {
    // Makes the database, and is closed again before a test begins.
    Store store(data);
    files::replace(data / "wiki/a.md", "apples");
  }
  std::vector<fs::path> kept() const {
    std::vector<fs::path> found;
    for (const auto& entry : fs::directory_iterator(home)) found.push_back(entry.path());
    return found;
  }
};

TEST_F(MigrationArchiveTest, ThereIsOneWhateverHappens) {
  const Receipt first = pack_before_migration(data, home, "schema-1");
  EXPECT_EQ(kept(), std::vector<fs::path>{first.archive_path});
  EXPECT_EQ(fs::status(first.archive_path).permissions(), fs::perms(0600));
  EXPECT_EQ(first.entries, 3);  // wiki, wiki/a.md, db/memory.sqlite
  // A start that was cut off after that finds it again, and one that was cut off before leaves
  // nothing.
  EXPECT_EQ(pack_before_migration(data, home, "schema-1").archive_path, first.archive_path);
  const Receipt second = pack_before_migration(data, home, "schema-2");
  EXPECT_NE(second.archive_path, first.archive_path);
  EXPECT_EQ(kept(), std::vector<fs::path>{second.archive_path});

  drop_old_archive(data);
  EXPECT_EQ(receipt(data)->archive_path, second.archive_path);
  // A day more than archives are kept; the call before it, with the present time, must leave the
  // archive alone.
  drop_old_archive(data, now_micros() + 31 * micros_per_day);
  EXPECT_FALSE(receipt(data));
  EXPECT_TRUE(kept().empty());
}

TEST_F(MigrationArchiveTest, WhoeverWentBackAndWorkedOnGetsAnother) {
  const Receipt before = pack_before_migration(data, home, "schema-1");
  // Stays open during the second packing, so SQLite doesn't clear the write-ahead log by closing
  // the last connection. The checkpoint in state_of_database() has to bring the new table into the
  // file.
  db::Connection still_open(data / "db/memory.sqlite", db::Connection::Mode::read_write);
  still_open.script("CREATE TABLE work_of_weeks (id)");
  const Receipt after = pack_before_migration(data, home, "schema-1");
  EXPECT_NE(after.archive_path, before.archive_path);
  EXPECT_EQ(kept(), std::vector<fs::path>{after.archive_path});
}

TEST_F(MigrationArchiveTest, AReceiptIsWorthNothingWithoutItsArchive) {
  const Receipt taken = pack_before_migration(data, home, "schema-1");
  fs::remove(taken.archive_path);
  EXPECT_FALSE(receipt(data));
  EXPECT_TRUE(fs::exists(pack_before_migration(data, home, "schema-1").archive_path));
  files::replace(data / "pre-migration-backup.json", "{");
  EXPECT_FALSE(receipt(data));
  // The same directory in another spelling. The broken receipt is needed here: with a good one the
  // call could return the former archive before it looks at the folder.
  EXPECT_THROW(pack_before_migration(data, data / ".", "schema-1"), std::runtime_error);
}

}  // namespace
}  // namespace orvane::backup
