/*
 * Checks both listings against a test database with hand-picked times, small enough to compare by
 * eye. The fixture gives two projects and a viewer, anna, and its helpers ask about the project
 * api. Each test adds to the same sessions step by step, so the later expectations depend on the
 * rows written before them.
 */
#include "store/session_listing.h"

#include <gmock/gmock.h>

#include "store/observations.h"
#include "store/sessions.h"
#include "store/test_database.h"

namespace orvane {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct SessionListingTest : DatabaseTest {
  const Scope api = add_project("default", {.name = "api"});
  const Scope web = add_project("default", {.name = "web"});
  const OwnerVisibility anna{.owner = "user:anna"};

  Uuid begin(std::optional<std::string> owner = {}) {
    const Uuid id = Uuid::generate();
    sessions::begin(
        db, {.id = id, .scope = api, .agent = AgentKind::codex, .owner = std::move(owner)});
    return id;
  }
  // Without a place the observation goes to api, where the session itself belongs.
  void add(const Uuid& session, HookEvent kind, Micros at, std::optional<Scope> where = {}) {
    observations::insert(db, {.session = session, .scope = where.value_or(api), .kind = kind}, at);
  }
  // Written straight into the table, so that the test sets the handoff's time itself.
  void hand_off(const Uuid& session, Micros at) {
    db.run(
        "INSERT INTO handoffs (id, workspace_id, project_id, from_session_id, from_agent, summary,"
        " created_at) VALUES (?1, ?2, ?3, ?4, 'codex', '', ?5)",
        Uuid::generate(), api.workspace, api.project, session, at);
  }
  // Keeps only the ids, in the order of the listing, since that order is part of what is tested.
  std::vector<Uuid> active(Micros since = 0, std::int64_t limit = 9) {
    std::vector<Uuid> ids;
    for (const auto& activity : sessions::recently_active(db, api, anna, since, limit))
      ids.push_back(activity.session);
    return ids;
  }
  std::optional<Uuid> unfinished(const std::optional<Uuid>& asking = {}) {
    const auto found = sessions::latest_unfinished(db, api, anna, asking);
    return found ? std::optional(found->session) : std::nullopt;
  }
};

// The idle session has the latest times, yet stays out: in api it only started, and its prompt
// belongs to web.
TEST_F(SessionListingTest, RecentActivityIsWorkInTheProjectThatTheViewerMaySee) {
  const Uuid first = begin(), second = begin("user:anna"), hidden = begin("user:ben");
  const Uuid idle = begin();
  add(first, HookEvent::user_prompt, 1);
  add(second, HookEvent::stop, 2);
  add(hidden, HookEvent::stop, 3);
  add(idle, HookEvent::session_start, 4);
  add(idle, HookEvent::user_prompt, 5, web);
  EXPECT_THAT(active(), ElementsAre(second, first));
  add(first, HookEvent::post_tool_use, 6);
  add(first, HookEvent::session_end, 7);
  EXPECT_THAT(active(), ElementsAre(first, second));
  EXPECT_THAT(active(0, 1), ElementsAre(first));
  // From 3 on, only the tool use at 6 is left, as the other visible session was last active at 2.
  EXPECT_THAT(active(3), ElementsAre(first));
  EXPECT_THAT(active(0, 0), IsEmpty());

  // The end at 6 equals the last activity and so counts, while the other session's end at 1 lies
  // before its activity at 2. The session-end observation at 7 doesn't move last_at.
  sessions::end(db, first, {}, 6);
  sessions::end(db, second, {}, 1);
  hand_off(second, 2);
  const auto found = sessions::recently_active(db, api, anna, 0, 9);
  EXPECT_EQ(found[0].last_at, 6);
  EXPECT_TRUE(found[0].has_ended && !found[0].is_handed_off);
  EXPECT_TRUE(!found[1].has_ended && found[1].is_handed_off) << "it went on after its end";
}

// The stop at 21 moves last_at but is no work, and the idle session, which has nothing but a stop,
// is not found although it is the latest.
TEST_F(SessionListingTest, UnfinishedWorkIsThatWhichNoEndAndNoHandoffFollowed) {
  const Uuid older = begin(), newer = begin(), hidden = begin("user:ben"), idle = begin();
  add(older, HookEvent::user_prompt, 10);
  add(newer, HookEvent::post_tool_use, 20);
  add(newer, HookEvent::stop, 21);
  add(hidden, HookEvent::user_prompt, 30);
  add(idle, HookEvent::stop, 40);
  EXPECT_EQ(unfinished(), newer);
  EXPECT_EQ(sessions::latest_unfinished(db, api, anna, {})->last_at, 21);
  EXPECT_EQ(unfinished(newer), older);

  sessions::end(db, newer, {}, 22);
  EXPECT_EQ(unfinished(), older);
  add(newer, HookEvent::user_prompt, 23);
  EXPECT_EQ(unfinished(), newer) << "it went on after its end";
  // The last prompt came at 23, so a handoff at 22 doesn't cover it, while one at the very same
  // time does.
  hand_off(newer, 22);
  EXPECT_EQ(unfinished(), newer) << "the handoff is older than the work";
  hand_off(newer, 23);
  EXPECT_EQ(unfinished(), older);
}

}  // namespace
}  // namespace orvane
