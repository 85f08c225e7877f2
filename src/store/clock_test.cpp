/*
 * Drives the clock logic with made-up readings instead of the machine's own, on a store in a test
 * directory. The helpers advance one shared reading and pass it to look; age then asks the SQL of
 * by_present_clock how old a stored date counts. Steps build on the stretches that earlier ones
 * left in the store, so their order within a test matters.
 */
#include "store/clock.h"

#include <gtest/gtest.h>

#include "base/test_directory.h"

namespace orvane::clock {
namespace {

constexpr Micros hour = micros_per_hour;
constexpr Micros day = micros_per_day;
constexpr Micros today = 20'000 * day;

struct ClockTest : testing::Test {
  TestDirectory directory;
  Store store{directory.path()};
  Reading reading{today, hour, Uuid::generate()};

  // Time goes by, and meanwhile somebody sets the clock.
  bool look_after(Micros passed, Micros set_forward = 0) {
    // Uptime gets only the time that passed. What the clock gained beyond it is what look takes
    // for a jump, if it is an hour or more.
    reading.now += passed + set_forward;
    reading.uptime += passed;
    return look(store, reading);
  }
  bool look_after_restart(Micros later) {
    // A new run with its uptime back at one hour: look cannot measure the pause and has to judge
    // by the clock.
    reading = {reading.now + later, hour, Uuid::generate()};
    return look(store, reading);
  }
  // How old something is that was dated then.
  Micros age(Micros date) {
    return store.read([&](db::Connection& db) {
      static const std::string statement = "SELECT " + by_present_clock("?1");
      return reading.now - db.value<Micros>(statement, date);
    });
  }
};

TEST_F(ClockTest, NothingAgesWhileTheClockIsAheadOrAfterwards) {
  EXPECT_TRUE(look_after(0));
  const Micros old = today - 60 * day;
  EXPECT_TRUE(look_after(day));
  EXPECT_EQ(age(old), 61 * day);
  EXPECT_FALSE(look_after(hour, 400 * day));
  // The clock now shows 401 days and an hour past today. The new stretch is 400 days ahead, which
  // by_present_clock adds to the old date, so 61 days and an hour remain.
  EXPECT_EQ(age(old), 61 * day + hour);
  EXPECT_EQ(age(today), day + hour);
  EXPECT_FALSE(look_after(hour, -400 * day));
  EXPECT_EQ(age(today), day + 2 * hour);
  EXPECT_TRUE(look_after(day));
  EXPECT_EQ(age(old), 62 * day + 2 * hour);
}

TEST_F(ClockTest, WhatIsBroughtBackIsAsYoungAsWhenItWasPutAway) {
  look_after(0);
  look_after(day);
  reading = {reading.now + 400 * day, hour, Uuid::generate()};
  store.write("bring_back", [&](db::Connection& db) { skip_absence(db, reading); });
  look_after_restart(hour);
  EXPECT_EQ(age(today), day + hour);
  look_after(3 * day);
  EXPECT_EQ(age(today), 4 * day + hour);
}

TEST_F(ClockTest, WhatAClockInAnotherCenturyDatedIsAsYoungAsItIs) {
  reading.now = 11'000 * day;
  look_after(0);
  look_after(hour);
  for (const Micros later : {0 * day, day, 3 * day}) {
    look_after(later, later == 0 ? 9'000 * day : 0);
    EXPECT_LE(age(11'000 * day), 5 * day);
  }
  // An empty battery, a start, and the next one with the right time.
  const Micros yesterday = reading.now;
  look_after_restart(-9'000 * day);
  const Micros then = reading.now;
  look_after(hour);
  look_after_restart(9'001 * day);
  // The date falls in a stretch that was 9,000 days ahead, and the present one is matched to the
  // same lead, so the two cancel out and a day and an hour are left.
  EXPECT_EQ(age(yesterday), 9'001 * day - 9'000 * day + hour);
  EXPECT_LE(age(then), 2 * day);
}

TEST_F(ClockTest, ALongPauseCountsOnceTheClockGoesOnSteadily) {
  look_after(0);
  EXPECT_FALSE(look_after_restart(100 * day));
  // 100 days exceed the longest pause of 7, so the stretch begins 100 days ahead until 12 steady
  // hours have gone by.
  EXPECT_EQ(age(today), 0);
  EXPECT_FALSE(look_after(11 * hour));
  EXPECT_TRUE(look_after(hour));
  EXPECT_EQ(age(today), 100 * day + 12 * hour);
}

TEST_F(ClockTest, NoMarkStaysInTheFuture) {
  look_after(0);
  look_after(hour, 300 * day);
  store.write("mark", [&](db::Connection& db) {
    db.run("INSERT INTO workspaces (id, name, created_at) VALUES (?1, 'w', 1)", reading.run);
    db.run("INSERT INTO projects (id, workspace_id, name, created_at) VALUES (?1, ?1, 'p', 1)",
           reading.run);
    db.run("INSERT INTO profile_harvest_marks VALUES (?1, ?1, ?2, ?2)", reading.run, reading.now);
    db.run("INSERT INTO pages (id, workspace_id, project_id, path, title, tier, body_sha256, created_at, updated_at, body)"
           " VALUES (?1, ?1, ?1, 'a.md', 'a', 'semantic', x'00', ?2, ?2, 'text')", reading.run, reading.now);
  });
  // The clock is now behind the last look, which takes the marks back to now less the hour that
  // passed.
  look_after(hour, -300 * day);
  store.read([&](db::Connection& db) {
    EXPECT_LE(db.value<Micros>("SELECT observations_until FROM profile_harvest_marks"), reading.now);
    EXPECT_LE(db.value<Micros>("SELECT updated_at FROM pages"), reading.now);
  });
}

}  // namespace
}  // namespace orvane::clock
