/*
 * Works through `Store`: the tests write rows, delete the folder `db` while `db.kept` stays beside
 * it, and look at what a newly created database has taken over. The last one compares the copy
 * before and after writes, to see which of them renew it.
 */
#include "store/kept_tables.h"

#include <gtest/gtest.h>

#include "base/files.h"
#include "base/test_directory.h"
#include "store/store.h"

namespace orvane {
namespace {

struct KeptTablesTest : testing::Test {
  TestDirectory directory;
  const std::filesystem::path kept = directory.path() / "db.kept";

  // The store is a temporary, gone at the end of the statement. The tests look at the copy right
  // afterwards and count on it being complete by then.
  void write(const char* statements) {
    Store(directory.path()).write("write", [&](db::Connection& db) { db.script(statements); });
  }
  // Creates a new database as well, so each call begins by losing the one of the call before. The
  // time of disabling is glued to the name: 'ben' with 7 reads "ben7", and NULL adds nothing.
  std::vector<std::string> users_after_the_database_is_lost() {
    std::filesystem::remove_all(directory.path() / "db");
    return Store(directory.path()).read([](db::Connection& db) {
      return db.all<std::string>("SELECT username || COALESCE(disabled_at, '') FROM users ORDER BY username");
    });
  }
};

TEST_F(KeptTablesTest, WhoWasShutOutStaysOutOfANewDatabase) {
  write("INSERT INTO users (id, username, created_at) VALUES (randomblob(16), 'ana', 1), (randomblob(16), 'ben', 1)");
  // Done through a second store, so the copy has to follow a later change and not only the
  // creation of the account.
  write("UPDATE users SET disabled_at = 7 WHERE username = 'ben'");
  EXPECT_EQ(std::filesystem::status(kept).permissions(), std::filesystem::perms(0600));
  EXPECT_EQ(users_after_the_database_is_lost(), (std::vector<std::string>{"ana", "ben7"}));
  EXPECT_EQ(users_after_the_database_is_lost().size(), 2) << "the new one has a copy, too";

  // Without it everything begins anew. One that nobody can read must not have the same effect.
  files::replace(kept, "damaged");
  // The file exists but is no database, which has to end in an error and not in an empty list of
  // users.
  EXPECT_THROW(users_after_the_database_is_lost(), StoreError);
  std::filesystem::remove(kept);
  EXPECT_TRUE(users_after_the_database_is_lost().empty());
}

TEST_F(KeptTablesTest, PurgesThatWaitForTheHistoryAndWhoKeepsOutOfProfilesAreInANewDatabase) {
  write("INSERT INTO workspaces (id, name, created_at) VALUES (x'01', 'work', 1);"
        "INSERT INTO projects (id, workspace_id, name, created_at) VALUES (x'02', x'01', 'shop', 1);"
        "INSERT INTO checkout_settings (project_id, owner_user, profile_contribute) VALUES (x'02', 'user:ana', 0);"
        "INSERT INTO wiki_moves (manner, source) VALUES ('forget', 'w/client')");
  // What follows can only come from the copy, among it a row of `wiki_moves`, which is no account
  // or right.
  std::filesystem::remove_all(directory.path() / "db");
  Store(directory.path()).read([](db::Connection& db) {
    EXPECT_EQ(db.value<std::string>("SELECT source FROM wiki_moves"), "w/client");
    EXPECT_EQ(db.value<std::string>("SELECT owner_user FROM checkout_settings WHERE profile_contribute = 0"), "user:ana");
  });
}

TEST_F(KeptTablesTest, IsWrittenWhenSomethingHasChanged) {
  write("INSERT INTO users (id, username, created_at) VALUES (randomblob(16), 'ana', 1)");
  Store store(directory.path());
  // Taken once the store is open, because a newly watched connection owes one copy even when
  // nothing has changed.
  const auto before = files::file_at(kept);
  store.write("use", [](db::Connection& db) { db.run("UPDATE users SET last_seen_at = 5"); });
  // Gives a copy that was wrongly due the time to appear, so that the comparison doesn't pass
  // merely by being early.
  store.write("another", [](db::Connection&) {});
  EXPECT_EQ(files::file_at(kept), before);
  store.write("purge", [](db::Connection& db) { db.run("DELETE FROM users"); });
  store.write("another", [](db::Connection&) {});  // the copy is made behind the answer
  EXPECT_NE(files::file_at(kept), before);
}

}  // namespace
}  // namespace orvane
