/*
 * Checks the ranking with six workstreams whose latest runs stand differently, from a live one to
 * none at all. Rows are inserted directly, so that state, exit code and events can be combined
 * freely.
 */
#include "store/sessions/workstream_listing.h"

#include <algorithm>

#include "store/test_database.h"

namespace orvane::workstreams {
namespace {

using WorkstreamListingTest = DatabaseTest;

TEST_F(WorkstreamListingTest, ListsThoseFirstThatNeedALook) {
  const Scope project = add_project("acme", {.name = "shop"});
  constexpr Micros now = 1000 * micros_per_second;
  // Those of later cases were active later: the order is not that of time.
  struct Case {
    const char* name;
    // Without a state no run is inserted.
    std::optional<std::string> state;
    std::optional<int> exit_code;
    bool has_events;
    Attention attention;
  };
  const Case cases[] = {{"at work", "active", {}, false, Attention::active},
                        {"failed", "finished", 1, true, Attention::interrupted},
                        {"says nothing", "finished", {}, true, Attention::interrupted},
                        {"lost", "expired", {}, false, Attention::interrupted},
                        {"done", "finished", 0, true, Attention::completed},
                        {"new", {}, {}, false, Attention::empty}};
  // Raised before each insert, so the six get the times 2 to 7 in the order of the cases.
  Micros at = 1;
  for (const Case& one : cases) {
    const Uuid id = Uuid::generate();
    db.run("INSERT INTO workstreams (id, workspace_id, project_id, repo_fingerprint, worktree_fingerprint, name, cwd,"
           " created_at, selected_at, updated_at) VALUES (?1, ?2, ?3, 'r', 't', ?4, '/srv', 1, 1, ?5)",
           id, project.workspace, project.project, one.name, ++at);
    // Every lease lasts until after now, so it is the state that sets the live run apart from the
    // lost one.
    if (one.state)
      db.run("INSERT INTO managed_runs (id, workstream_id, agent_kind, lease_owner, state, lease_expires_at, started_at,"
             " exit_code) VALUES (?1, ?2, 'codex', 'x', ?3, ?4, 1, ?5)",
             Uuid::generate(), id, *one.state, now + 1, one.exit_code);
    if (one.has_events)
      db.run("INSERT INTO workstream_events (workstream_id, sequence, event_id, agent_kind, native_session_id, kind,"
             " content, created_at) VALUES (?1, 1, 'e', 'codex', 's', 'message', 'x', 1)",
             id);
  }
  const auto listed = by_attention(db, now, 10, 0);
  ASSERT_EQ(listed.size(), std::size(cases));
  for (const Overview& one : listed) {
    // No two cases share a name, so the expected values are found by it whatever the order.
    const auto expected = std::ranges::find(cases, one.name, &Case::name);
    EXPECT_EQ(one.attention, expected->attention) << one.name;
    // has_events turns into 0 or 1, which is the number of events inserted.
    EXPECT_EQ(one.events, expected->has_events) << one.name;
  }
  EXPECT_TRUE(std::ranges::is_sorted(listed, {}, &Overview::attention));
  // Offset 1 skips the one active workstream; of the three interrupted ones, with the times 3, 4
  // and 5, the last comes first.
  EXPECT_EQ(by_attention(db, now, 1, 1).front().name, "lost");  // the latest of its kind
}

}  // namespace
}  // namespace orvane::workstreams
