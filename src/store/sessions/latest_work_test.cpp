/*
 * Runs the queries for recent, unfinished and handed-off work against a test database. The fixture
 * adds sessions, observations and handoffs at small made-up times, so that the order of events can
 * be read from the numbers. The tests then ask, mostly as Anna, and compare which sessions come
 * back.
 */
#include "store/sessions/latest_work.h"

#include <gmock/gmock.h>

#include "store/sessions/observations.h"
#include "store/sessions/sessions.h"
#include "store/test_database.h"

namespace orvane {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using enum HookEvent;

struct LatestWorkTest : DatabaseTest {
  const Scope api = add_project("default", {.name = "api"});
  const Scope web = add_project("default", {.name = "web"});
  const OwnerVisibility anna{.owner = "user:anna"};

  // The home project is api in each case; a session gets to web by an observation there.
  Uuid begin(std::optional<std::string> owner = {}, std::string directory = "/srv") {
    const Uuid id = Uuid::generate();
    sessions::begin(db, {.id = id, .scope = api, .agent = AgentKind::codex,
                         .directory = std::move(directory), .owner = std::move(owner)});
    return id;
  }
  void add(const Uuid& session, HookEvent kind, Micros at, std::optional<Scope> where = {}) {
    // The body names the time, so a test can tell which prompt was picked, such as "at 15".
    observations::insert(db, {.session = session, .scope = where.value_or(api), .kind = kind,
                              .title = std::string(record::name(kind)), .body = fmt::format("at {}", at)},
                         at);
  }
  Uuid hand_off(const Uuid& session, Micros at, bool is_manual = false) {
    const Uuid id = Uuid::generate();
    // The row is written directly, with an empty summary, and is not manual unless the test asks
    // for that.
    db.run(
        "INSERT INTO handoffs (id, workspace_id, project_id, from_session_id, from_agent, summary,"
        " created_at, manual) VALUES (?1, ?2, ?3, ?4, 'codex', '', ?5, ?6)",
        id, api.workspace, api.project, session, at, is_manual);
    return id;
  }
  std::vector<Uuid> active(Micros since = 0, std::int64_t limit = 9) {
    std::vector<Uuid> ids;
    for (const auto& activity : sessions::recently_active(db, api, anna, since, limit))
      ids.push_back(activity.session);
    return ids;
  }
  std::optional<Uuid> unfinished(const std::optional<Uuid>& asking = {}, std::string directory = "/srv") {
    // At 100 the 30 days back reach below zero, so none of the small times is too old.
    const auto found = sessions::unfinished_work(db, {api, anna, std::move(directory), asking}, 100);
    return found ? std::optional(found->session) : std::nullopt;
  }
};

TEST_F(LatestWorkTest, RecentActivityIsWorkInTheProjectThatTheViewerMaySee) {
  const Uuid first = begin(), second = begin("user:anna"), hidden = begin("user:ben"), idle = begin();
  add(first, user_prompt, 1);
  add(second, user_prompt, 2);
  add(hidden, stop, 3);
  // Neither a start nor work in web makes a session active in api.
  add(idle, session_start, 4);
  add(idle, user_prompt, 5, web);
  EXPECT_THAT(active(), ElementsAre(second, first));
  add(first, post_tool_use, 6);
  sessions::end(db, first, {}, 7);
  add(first, stop, 8);
  EXPECT_THAT(active(), ElementsAre(first, second));
  EXPECT_THAT(active(0, 1), ElementsAre(first));
  EXPECT_THAT(active(3), ElementsAre(first));
  EXPECT_THAT(active(0, 0), IsEmpty());
  // A day ahead is beyond the allowed skew.
  add(begin(), user_prompt, now_micros() + micros_per_day);
  EXPECT_THAT(active(), ElementsAre(first, second)) << "the clock was ahead";

  // The prompt at 2 is later than this end, which therefore does not count; the handoff at 2 is
  // not older than the prompt and so tells of it.
  sessions::end(db, second, {}, 1);
  hand_off(second, 2);
  const auto found = sessions::recently_active(db, api, anna, 0, 9);
  EXPECT_TRUE(found[0].has_ended && !found[0].is_handed_off) << "a late word is no new work";
  EXPECT_TRUE(!found[1].has_ended && found[1].is_handed_off) << "it went on after its end";
}

TEST_F(LatestWorkTest, ARequestMayBeAnsweredWhereItsAgentWentMeanwhile) {
  const Uuid session = begin();
  add(session, user_prompt, 1);
  add(session, stop, 2, web);
  add(session, user_prompt, 3, web);
  // From api the last prompt is the one at 1, and the stop at 2 answers it. From web it is the one
  // at 3, which nothing follows.
  EXPECT_TRUE(sessions::recently_active(db, api, anna, 0, 1)[0].is_answered);
  EXPECT_FALSE(sessions::recently_active(db, web, anna, 0, 1)[0].is_answered);
}

TEST_F(LatestWorkTest, OnlyTheLatestIsUnfinishedAndOnlyIfNoEndAndNoHandoffFollowed) {
  const Uuid older = begin(), newer = begin(), hidden = begin("user:ben"), idle = begin();
  const Uuid beside = begin({}, "/opt");
  add(older, user_prompt, 10);
  add(newer, post_tool_use, 20);
  add(newer, stop, 21);
  add(hidden, user_prompt, 30);
  add(idle, stop, 40);
  add(beside, user_prompt, 50);
  // `beside` is in another directory, `idle` did no more than stop and `hidden` is Ben's, so
  // `newer` is the latest left.
  EXPECT_EQ(unfinished(), newer);
  EXPECT_EQ(unfinished(newer), older) << "it knows what it did";
  EXPECT_EQ(unfinished({}, "/opt/src"), beside);

  sessions::end(db, newer, {}, 22);
  EXPECT_EQ(unfinished(), std::nullopt) << "the older one is of no use any more";
  add(newer, user_prompt, 23);
  EXPECT_EQ(unfinished(), newer) << "it went on after its end";
  hand_off(newer, 22);
  EXPECT_EQ(unfinished(), newer) << "the handoff is older than the work";
  // The same time as the prompt is enough, since work must be strictly later to outdate a handoff.
  hand_off(newer, 23);
  EXPECT_EQ(unfinished(), std::nullopt);
}

TEST_F(LatestWorkTest, AHandoffIsToldWithWhatItsSessionWasAskedForLater) {
  const Uuid session = begin("user:anna");
  add(session, user_prompt, 10);
  const Uuid handoff = hand_off(session, 11, true);
  add(session, user_prompt, 12);  // reported when the turn is over
  add(session, stop, 13);
  // The stop at 13 ends the turn of the handoff, so the prompt at 12 still belongs to it.
  EXPECT_EQ(unfinished(), std::nullopt);
  EXPECT_FALSE(sessions::sequel_of(db, handoff, anna));
  add(session, user_prompt, 14);
  add(session, user_prompt, 15);
  // The prompts at 14 and 15 lie after that turn, so the handoff no longer covers the session.
  EXPECT_EQ(unfinished(), session);
  EXPECT_FALSE(sessions::sequel_of(db, handoff, anna)->is_answered);
  add(session, stop, 16);
  const auto sequel = sessions::sequel_of(db, handoff, anna);
  EXPECT_TRUE(sequel->is_answered);
  EXPECT_EQ(sequel->requests, 2);
  EXPECT_EQ(sequel->last_request, "at 15");
  // Ben may not see Anna's session, so he gets nothing about its handoff either.
  EXPECT_FALSE(sessions::sequel_of(db, handoff, {.owner = "user:ben"}));
}

}  // namespace
}  // namespace orvane
