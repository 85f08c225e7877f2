/*
 * Checks when upkeep runs again, against a real store in a temporary directory. Each call opens
 * the store anew, as a restarted server would, so that only what the database holds carries over.
 * The pass counts itself and then throws, which makes every project a failing one.
 */
#include "knowledge/upkeep/upkeep.h"

#include <gtest/gtest.h>

#include "base/test_directory.h"
#include "store/projects/workspaces.h"

namespace orvane::knowledge {
namespace {

using namespace std::chrono_literals;

struct UpkeepTest : testing::Test {
  static constexpr Micros hour = micros_per_hour;
  TestDirectory directory;
  const Micros start = now_micros();
  int passes = 0;

  UpkeepTest() {
    Store store(directory.path());
    store.write("add", [](db::Connection& db) {
      const Uuid workspace = workspaces::get_or_create(db, "default");
      for (const std::string_view name : {"api", "shop"})
        projects::create(db, workspace, {.name = name}, AccessMode::open);
    });
  }
  // With a server that has just begun.
  bool do_when_due_at(Micros now, bool stops_at_first = false) {
    Store store(directory.path());
    std::stop_source server;
    const auto pass = [&](const projects::Project&, const std::stop_token&) {
      ++passes;
      // The throw below then meets a requested stop, so it ends the run instead of being logged as
      // the project's failure.
      if (stops_at_first) server.request_stop();
      throw std::runtime_error("this project is broken");
    };
    return do_when_due(store, {MaintenanceJob::forget_sweep, 24h, "failed", pass},
                       server.get_token(), now);
  }
};

TEST_F(UpkeepTest, ComesOncePerIntervalToAllProjectsWhateverBecomesOfOne) {
  EXPECT_TRUE(do_when_due_at(start));
  EXPECT_EQ(passes, 2);
  EXPECT_FALSE(do_when_due_at(start + 23 * hour)) << "a restart is no reason to do it again";
  EXPECT_TRUE(do_when_due_at(start + 24 * hour));
  // The last success now stands at start + 24h, later than this `now`, which counts as due.
  EXPECT_TRUE(do_when_due_at(start)) << "the clock was a day ahead";
}

TEST_F(UpkeepTest, ComesAgainWhereTheServerStoppedBeforeTheEnd) {
  EXPECT_FALSE(do_when_due_at(start, true));
  EXPECT_EQ(passes, 1);
  // One hour is far below the interval; it runs because the stopped run recorded nothing.
  EXPECT_TRUE(do_when_due_at(start + hour));
}

}  // namespace
}  // namespace orvane::knowledge
