/*
 * Seeds one store, copies its database as the older state, lets things end in the store, and then
 * checks what carry brings into the copy. The fixture makes the copy in its constructor, so both
 * databases share the same ids. The tests call carry inside a write of the store that comes back
 * and read the other side through a read-only connection, either to the database itself or to the
 * db.kept beside it. The counts and the rows are checked within that same write.
 */
#include "store/care/endings.h"

#include <gtest/gtest.h>

#include "base/test_directory.h"
#include "store/care/project_changes.h"
#include "store/people/accounts.h"
#include "store/people/api_credentials.h"
#include "store/people/grants.h"
#include "store/people/users.h"
#include "store/projects/file_moves.h"
#include "store/projects/lookup.h"
#include "store/projects/tombstones.h"
#include "store/projects/workspaces.h"
#include "store/snapshot.h"
#include "store/store.h"

namespace orvane::endings {
namespace {

// The copy is of the time `then`, endings are stamped then + 1, and carry runs thirty days later,
// so each ending lies after the copy and before the carry.
constexpr Micros then = 1'700'000'000'000'000;
constexpr Micros now = then + 30 * micros_per_day;

// Last month's database, and what has ended since.
struct EndingsTest : testing::Test {
  // Stands first because the paths below are built from it. Members are destroyed in reverse
  // order, so the store goes before its directory.
  TestDirectory directory;
  std::filesystem::path older_dir = directory.path() / "older";
  std::unique_ptr<Store> present = std::make_unique<Store>(directory.path() / "present");

  Uuid workspace, open, purged;
  Uuid ben, ana;
  Uuid leaked, rotated, valid;
  std::string former_token;

  // Writes the common past and copies it last. What a test changes in `present` afterwards is
  // unknown to the copy.
  EndingsTest() {
    present->write("last month", [&](db::Connection& db) {
      workspace = workspaces::get_or_create(db, "default");
      open = projects::get_or_create(db, workspace, {.name = "open"}, AccessMode::open);
      purged = projects::get_or_create(db, workspace, {.name = "purged"}, AccessMode::open);
      ana = users::create(
                db, {.username = "ana", .role = users::Role::root, .password_hash = "old"}, then)
                .id;
      ben = users::create(
                db, {.username = "ben", .role = users::Role::root, .password_hash = "old"}, then)
                .id;
      const auto issue = [&](const char* label) {
        return *api_credentials::issue(db, ana, label, "pepper", then);
      };
      leaked = issue("leaked").credential.id;
      valid = issue("valid").credential.id;
      // The token is kept beside the id, since a rotation gives the key a new one and a test asks
      // whether the former still opens anything.
      const auto key = issue("rotated");
      rotated = key.credential.id;
      former_token = key.token;
      // Ben gets two separate grants, on the project and on its workspace, so that one can be
      // taken and the other lowered.
      grants::give(db, {ben, workspace, open}, Access::write, ana, then);
      grants::give(db, {ben, workspace}, Access::write, ana, then);
    });
    // A store expects its database at db/memory.sqlite below its own directory. Store(older_dir)
    // finds the copy only because it lies there.
    std::filesystem::create_directories(older_dir / "db");
    present->read([&](db::Connection& db) { copy_database(db, older_dir / "db/memory.sqlite"); });
  }

  // The token is hashed with the same pepper that issue and rotate were given; with another one no
  // key would be found.
  bool works(db::Connection& db, const std::string& token) {
    return api_credentials::find_holder(db, api_credentials::hash_of(token, "pepper"), now)
        .has_value();
  }
};

// One ending of each kind: a key revoked, a key rotated, a person disabled, a grant taken, a grant
// lowered, a project closed and a project purged.
TEST_F(EndingsTest, WhatHasEndedSinceStaysEnded) {
  std::string new_token;
  present->write("since then", [&](db::Connection& db) {
    api_credentials::revoke(db, leaked, then + 1);
    // The older copy knows the former token alone. That the new one works there afterwards shows
    // that the rotation itself is carried, not just the end of the former token.
    new_token = api_credentials::rotate(db, rotated, "pepper")->token;
    accounts::disable(db, ben, then + 1);
    grants::take(db, {ben, workspace, open}, ana, then + 1);
    grants::give(db, {ben, workspace}, Access::read, ana, then + 1);
    db.run("UPDATE projects SET access_mode = 'restricted' WHERE id = ?1", open);
    // The tombstone is written by hand next to the deletion, as gone::forget does in a real purge.
    // A missing row alone would say nothing, as the last test shows.
    tombstones::add_project(db, {workspace, purged}, then + 1);
    db.run("DELETE FROM projects WHERE id = ?1", purged);
  });
  Store older(older_dir);
  older.write("bring back", [&](db::Connection& db) {
    present->close(std::chrono::seconds(5));
    db::Connection live(directory.path() / "present/db/memory.sqlite",
                        db::Connection::Mode::read_only);
    const Counts counts = carry(live, db, now);
    // Two keys have changed, one revoked and one rotated, but a single one is counted.
    EXPECT_EQ(counts.keys, 1);
    EXPECT_EQ(counts.people, 1);
    // The three are the grant taken on `open`, the workspace grant lowered from write to read, and
    // the closing of `open`.
    EXPECT_EQ(counts.rights, 3);
    EXPECT_EQ(counts.projects, 1);

    EXPECT_TRUE(api_credentials::find(db, leaked)->revoked_at);
    EXPECT_FALSE(api_credentials::find(db, valid)->revoked_at);
    EXPECT_FALSE(works(db, former_token));
    EXPECT_TRUE(works(db, new_token));
    EXPECT_TRUE(users::get(db, ben)->disabled_at);
    EXPECT_FALSE(users::get(db, ana)->disabled_at);
    const grants::Grants left = grants::of_user(db, ben);
    EXPECT_TRUE(left.projects.empty());
    EXPECT_EQ(left.workspaces.at(0).level, Access::read);
    EXPECT_EQ(projects::get(db, open)->access_mode, AccessMode::restricted);
    EXPECT_FALSE(projects::get(db, purged));
    // Its files go with the next start.
    EXPECT_EQ(file_moves::all(db).at(0).source, workspace.text() + "/" + purged.text());
  });
}

// `open` is joined into `purged` before that is purged. The join notes the former place, so the
// purge leaves tombstones for both ids, and the older copy, where they are still two projects,
// must lose both.
TEST_F(EndingsTest, WhatHadJoinedAPurgedProjectStaysGone) {
  present->write("since then", [&](db::Connection& db) {
    project_changes::join(db, *projects::get(db, open), *projects::get(db, purged), {});
    project_changes::purge(db, *projects::get(db, purged), {}, then + 1);
  });
  Store older(older_dir);
  older.write("bring back", [&](db::Connection& db) {
    present->close(std::chrono::seconds(5));
    // The copy beside the database is enough.
    db::Connection kept(directory.path() / "present/db.kept", db::Connection::Mode::read_only);
    // Two for a single purge: the project itself and the one that had joined it.
    EXPECT_EQ(carry(kept, db, now).projects, 2);
    EXPECT_TRUE(projects::all(db).empty());
  });
}

// Carries twice in a row: from `present` into an empty store, then from that one into last month's
// copy. The endings must pass through a database that has none of the keys, people or projects
// they are about.
TEST_F(EndingsTest, AreNotForgottenWhenABackupFromBeforeAllOfItComesFirst) {
  present->write("since then", [&](db::Connection& db) {
    api_credentials::revoke(db, leaked, then + 1);
    accounts::disable(db, ben, then + 1);
    db.run("UPDATE projects SET access_mode = 'restricted', profile_contribute = 0 WHERE id = ?1", open);
  });
  const auto bring_back = [&](const char* former, const std::filesystem::path& next, auto look) {
    // The store is a temporary that is gone at the end of this statement, so it is already closed
    // when the next call reads its db.kept.
    Store(next).write("bring back", [&](db::Connection& db) {
      db::Connection kept(directory.path() / former / "db.kept", db::Connection::Mode::read_only);
      const Counts counts = carry(kept, db, now);
      look(db, counts);
    });
  };
  present->close(std::chrono::seconds(5));
  // The new store has no Ben who could be disabled, hence 0, yet it has to remember him for the
  // next step.
  bring_back("present", directory.path() / "oldest",
             [](db::Connection&, const Counts& counts) { EXPECT_EQ(counts.people, 0); });
  bring_back("oldest", older_dir, [&](db::Connection& db, const Counts& counts) {
    EXPECT_EQ(std::tuple(counts.keys, counts.people, counts.rights), std::tuple(1, 1, 1));
    EXPECT_TRUE(api_credentials::find(db, leaked)->revoked_at);
    EXPECT_FALSE(api_credentials::find(db, valid)->revoked_at);
    EXPECT_TRUE(users::get(db, ben)->disabled_at);
    EXPECT_EQ(projects::get(db, open)->access_mode, AccessMode::restricted);
    // Nobody took this grant by name. It is expected to go with Ben's account, and it isn't among
    // the counted rights, which are 1 for the closed project.
    EXPECT_TRUE(grants::of_user(db, ben).projects.empty());
  });
}

// The fresh store has no keys, people or projects of the older one. That something is absent there
// must not be read as its ending, or a restore beside a new database would revoke everything.
TEST_F(EndingsTest, ADatabaseFromElsewhereEndsNothing) {
  Store older(older_dir), fresh(directory.path() / "fresh");
  older.write("bring back", [&](db::Connection& db) {
    db::Connection live(directory.path() / "fresh/db/memory.sqlite",
                        db::Connection::Mode::read_only);
    const Counts counts = carry(live, db, now);
    EXPECT_EQ(counts.keys + counts.people + counts.rights + counts.projects + counts.sessions, 0);
    EXPECT_FALSE(api_credentials::find(db, leaked)->revoked_at);
    EXPECT_EQ(grants::of_user(db, ben).projects.size(), 1);
  });
}

}  // namespace
}  // namespace orvane::endings
