/*
 * Follows an attached session through its life with times that are passed in, so that no test has
 * to wait for a lease to run out. The first test covers silence, return and replacement, the
 * second the short wait after an end. Whether the workstream is free shows in
 * managed_runs::start(), which throws while a lease holds it.
 */
#include "store/sessions/attached_runs.h"

#include "store/errors.h"
#include "store/test_database.h"

namespace orvane {
namespace {

using attached_runs::State;

using AttachedRunsTest = DatabaseTest;

TEST_F(AttachedRunsTest, ASilentSessionKeepsItsPlaceUntilOthersTakeIt) {
  const managed_runs::Start start{.checkout = {.project = add_project("default", {.name = "shop"}), .repository = "r", .tree = "t"},
                                  .directory = "/srv/shop",
                                  .agent = AgentKind::claude_code,
                                  .lease_owner = "laptop:1"};
  const attached_runs::Session session{AgentKind::claude_code, "a"};
  constexpr Micros silence = 900 * micros_per_second;
  Micros now = now_micros();
  EXPECT_EQ(attached_runs::poll(db, session, silence, now).state, State::unattached);
  const Uuid run = attached_runs::attach(db, start, session, silence, now).id;
  EXPECT_EQ(attached_runs::attach(db, start, session, silence, now).id, run);  // after a compaction
  // Halfway through the lease the place is still taken.
  EXPECT_THROW(managed_runs::start(db, start, now + silence / 2), StoreError);
  // Twice the silence is well past the lease, yet nobody else has begun a run, so the poll finds
  // the same one and renews it.
  now += 2 * silence;
  EXPECT_EQ(attached_runs::poll(db, session, silence, now).run_id, run);
  now += 2 * silence;
  managed_runs::start(db, start, now);
  const auto place = attached_runs::poll(db, session, silence, now);
  EXPECT_EQ(place.state, State::superseded);
  EXPECT_EQ(place.run_id, run);  // what it said last may come only now
  managed_runs::Start other = start;
  // The name resembles the mark of attached runs, but the run must still count as one with a
  // launcher.
  other.lease_owner = "Hook-Attach:1";  // so a machine may be called
  other.takes_over = true;
  EXPECT_TRUE(managed_runs::find(db, managed_runs::start(db, other, now).run_id, {})->has_launcher);
}

TEST_F(AttachedRunsTest, NobodyWaitsLongForASessionThatHasEnded) {
  const managed_runs::Start start{.checkout = {.project = add_project("default", {.name = "shop"}), .repository = "r", .tree = "t"},
                                  .directory = "/srv/shop",
                                  .agent = AgentKind::claude_code,
                                  .lease_owner = "laptop:1"};
  const attached_runs::Session session{AgentKind::claude_code, "a"};
  const Micros now = now_micros();
  attached_runs::attach(db, start, session, 900 * micros_per_second, now);
  attached_runs::expect_last_words(db, session, now);
  // At the moment of the end the place is still held. The lease of 900 seconds was cut to 60, so a
  // start succeeds after 61.
  EXPECT_THROW(managed_runs::start(db, start, now), StoreError);
  managed_runs::start(db, start, now + 61 * micros_per_second);
}

}  // namespace
}  // namespace orvane
