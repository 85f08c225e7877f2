/*
 * Takes runs through their life against a database: start gives one, join names its session, tell
 * moves on what that session has read, and keep stores events and ends the run so that the next
 * can begin. The fixture supplies one checkout and a clock that is passed in by hand, so leases
 * run out and clocks go wrong without any waiting. The order of the calls matters, since what one
 * run leaves behind is checked in the next.
 */
#include "store/sessions/managed_runs.h"

#include <gmock/gmock.h>

#include "store/errors.h"
#include "store/test_database.h"

namespace orvane {
namespace {

using managed_runs::Start;
using managed_runs::Started;

struct ManagedRunsTest : DatabaseTest {
  const Scope shop = add_project("default", {.name = "shop"});
  Micros now = now_micros();

  // Project, repository, tree and directory stay the same, so two calls with one owner mean the
  // same checkout and compete for its workstream.
  Start start(AgentKind agent, std::optional<std::string> owner = {}) const {
    return {.checkout = {.project = shop, .repository = "r", .tree = "t", .owner = std::move(owner)},
            .directory = "/workspaces/app",
            .agent = agent,
            .lease_owner = "laptop:1"};
  }
  // Looks the run up anew, because join and tell change what is stored about it. The run has to
  // exist: the result is dereferenced unchecked.
  managed_runs::Run run(const Started& started) { return *managed_runs::find(db, started.run_id, {.sees_all = true}); }
  // Somebody says one thing in a session, and leaves.
  void work(const Started& started, const std::string& session, const std::string& text) {
    // is_complete keeps its default of true, so this ends the run too, and the next start is not
    // refused. The event id is session plus text, as in "aFirst.", so the same words in the same
    // session are the same event.
    managed_runs::keep(db, run(started),
                       {.session = session,
                        .events = {{.event_id = session + text,
                                    .agent = started.resolved_agent,
                                    .native_session_id = session,
                                    .kind = workstreams::EventKind::message,
                                    .content = text}}},
                       ++now);
  }
  std::vector<std::string> untold(const Started& started, std::string_view session) {
    const managed_runs::Run asked = run(started);
    std::vector<std::string> texts;
    // Asks for the session's own reading place, not through news_for, which gives nothing once the
    // run was told.
    for (const auto& event : workstreams::untold(db, asked.workstream, asked.agent, session, asked.through, 100))
      texts.push_back(event.content);
    return texts;
  }
};

TEST_F(ManagedRunsTest, PeopleInCheckoutsOfOnePathKeepTheirWorkApart) {
  const Started anna = managed_runs::start(db, start(AgentKind::claude_code, "user:anna"), now);
  work(anna, "a", "Of Anna.");
  const Started ben = managed_runs::start(db, start(AgentKind::codex, "user:ben"), now);
  // The checkouts differ in nothing but the owner. In a shared workstream Ben's session would hear
  // "Of Anna."
  EXPECT_NE(ben.workstream_id, anna.workstream_id);
  EXPECT_THAT(untold(ben, "b"), testing::IsEmpty());
  EXPECT_FALSE(managed_runs::find(db, anna.run_id, {.owner = "user:ben"}));
  EXPECT_FALSE(workstreams::project_of(db, anna.workstream_id, {.owner = "user:ben"}));
  EXPECT_EQ(workstreams::recent(db, start(AgentKind::codex, "user:ben").checkout, 10, 0).size(), 1);
}

TEST_F(ManagedRunsTest, WhoeverWorkedAloneKeepsTheirNamesWhenOthersCome) {
  for (const char* tree : {"shop", "site"}) {
    Start one = start(AgentKind::codex);
    one.checkout.tree = tree;
    managed_runs::start(db, one, now);
  }
  give_rest_to(db, "user:root");
  // Two trees give two workstreams named default. Both now have the same owner, and a count of 2
  // shows that neither was renamed.
  EXPECT_EQ(db.value<int>("SELECT COUNT(*) FROM workstreams WHERE owner_user = 'user:root' AND name = 'default'"), 2);
}

TEST_F(ManagedRunsTest, EachSessionHearsOnceWhatOthersDid) {
  work(managed_runs::start(db, start(AgentKind::claude_code), now), "a", "First.");
  const Started second = managed_runs::start(db, start(AgentKind::codex), now);
  EXPECT_EQ(second.previous_native_session->native_session_id, "a");
  const auto join = [&](const Started& run, const char* session) {
    return managed_runs::join(db, run.run_id, {}, run.resolved_agent, session, now);
  };
  EXPECT_TRUE(join(second, "b"));
  EXPECT_THAT(untold(second, "b"), testing::ElementsAre("First."));
  // "First." is event 1, so reading until 1 leaves nothing over. take_back returns to the place
  // that tell gave back, which makes it news again.
  const std::int64_t before = managed_runs::tell(db, run(second), "b", 1);
  EXPECT_THAT(untold(second, "b"), testing::IsEmpty());
  managed_runs::take_back(db, second.run_id, "b", before);  // its answer got lost
  EXPECT_THAT(untold(second, "b"), testing::ElementsAre("First."));
  work(second, "b", "Second.");

  const Started third = managed_runs::start(db, start(AgentKind::claude_code), now);
  EXPECT_EQ(third.native_session_id, "a");
  EXPECT_THAT(untold(third, "a"), testing::ElementsAre("Second."));
}

TEST_F(ManagedRunsTest, AConversationBegunInARunHearsOfTheOthersInTheNext) {
  work(managed_runs::start(db, start(AgentKind::claude_code), now), "a", "First.");
  const Started second = managed_runs::start(db, start(AgentKind::codex), now);
  managed_runs::join(db, second.run_id, {}, AgentKind::codex, "b", now);
  managed_runs::tell(db, run(second), "b", 1);
  managed_runs::join(db, second.run_id, {}, AgentKind::codex, "c", now);  // its user has cleared the screen
  work(second, "b", "Left behind.");
  work(second, "c", "Second.");
  // tell was for b, so c has still not heard "First.", though both sessions belong to one run.
  // "Left behind." stays out, as it came from the same agent.
  EXPECT_THAT(untold(managed_runs::start(db, start(AgentKind::codex), now), "c"), testing::ElementsAre("First."));
}

TEST_F(ManagedRunsTest, WhoeverForgetsWhatItIsToldHearsItInEachRun) {
  work(managed_runs::start(db, start(AgentKind::claude_code), now), "a", "First.");
  // Event 1 is told in the first pass and yet is news in the second: for this agent the reading
  // place does not outlast the run.
  for (int runs = 0; runs < 2; ++runs) {
    const Started next = managed_runs::start(db, start(AgentKind::open_code), now);
    managed_runs::join(db, next.run_id, {}, AgentKind::open_code, "b", now);
    EXPECT_THAT(untold(next, "b"), testing::ElementsAre("First."));
    managed_runs::tell(db, run(next), "b", 1);
    EXPECT_THAT(managed_runs::news_for(db, run(next), "b"), testing::IsEmpty());
    work(next, "b", "Of its own.");
  }
}

TEST_F(ManagedRunsTest, AConversationIsContinuedOnlyWhereItBelongs) {
  const Started first = managed_runs::start(db, start(AgentKind::claude_code), now);
  managed_runs::join(db, first.run_id, {}, first.resolved_agent, "a", now);
  // An empty Yield is complete as well: the run ends and a stays the session to go on with, but no
  // event is stored.
  managed_runs::keep(db, run(first), {}, now);  // its user has left without a word
  const Started second = managed_runs::start(db, start(AgentKind::claude_code), now);
  EXPECT_TRUE(second.is_session_empty);
  work(second, "a", "First.");
  EXPECT_FALSE(managed_runs::start(db, start(AgentKind::claude_code), now).is_session_empty);

  Start other = start(AgentKind::claude_code);
  other.new_workstream = "other";
  const Started elsewhere = managed_runs::start(db, other, now);
  EXPECT_TRUE(elsewhere.may_adopt_existing_session);
  EXPECT_THAT(elsewhere.sessions_elsewhere, testing::ElementsAre("a"));
}

TEST_F(ManagedRunsTest, WhatWasSaidIsFoundInAnyScript) {
  const Started run = managed_runs::start(db, start(AgentKind::codex), now);
  for (const char* text : {"The cache is in Redis.", "キャッシュはRedisにあります", "今日は天気がいい"}) work(run, "a", text);
  const auto found = [&](std::string_view text) {
    const auto events = workstreams::search(db, run.workstream_id, text, 10, {});
    return events.size() == 1 ? events.front().content : fmt::format("{} events", events.size());
  };
  // Question and text share only their beginning, キャッシュは, so a part has to be enough. The third
  // text has just は in common with it and must not be found.
  EXPECT_EQ(found("キャッシュはどこですか"), "キャッシュはRedisにあります");
  for (const char* text : {"cache", "title:cache", "body: cache"}) EXPECT_EQ(found(text), "The cache is in Redis.") << text;
}

TEST_F(ManagedRunsTest, NobodyEndsWhatSomebodyElseIsDoing) {
  const Started anna = managed_runs::start(db, start(AgentKind::codex, "user:anna"), now);
  // With no owner the workstream is open to Ben as well; otherwise he would get one of his own and
  // nothing would collide. The run remains Anna's, so even takes_over is refused.
  db.run("UPDATE workstreams SET owner_user = NULL");  // shared
  Start other = start(AgentKind::codex, "user:ben");
  other.takes_over = true;
  EXPECT_THROW(managed_runs::start(db, other, now), StoreError);
  EXPECT_FALSE(managed_runs::find(db, anna.run_id, {.owner = "user:ben"}));
}

TEST_F(ManagedRunsTest, ARunHoldsItsWorkstreamWhileItsLauncherIsThere) {
  const Started first = managed_runs::start(db, start(AgentKind::claude_code), now);
  const auto start_again = [&](Micros when) { return managed_runs::start(db, start(AgentKind::codex), when); };
  EXPECT_THROW(start_again(now), StoreError);
  managed_runs::join(db, first.run_id, {}, AgentKind::claude_code, "a", now);
  EXPECT_EQ(managed_runs::sessions_at_work(db, now), std::set{session_uuid_from_native("a")});
  // The end itself is excluded: at exactly 90 seconds the run no longer counts, and a start at
  // that moment succeeds.
  EXPECT_TRUE(managed_runs::sessions_at_work(db, now + managed_runs::lease).empty());
  // After a nap it is saved all the same, and the other keeps its place.
  const Started second = start_again(now + managed_runs::lease);
  EXPECT_FALSE(managed_runs::renew(db, first.run_id, now));
  work(first, "a", "Late.");
  EXPECT_EQ(run(second).state, "active");
  EXPECT_EQ(workstreams::latest(db, first.workstream_id, {}, 10).size(), 1);
  // A clock that was wrong.
  db.run("UPDATE managed_runs SET lease_expires_at = ?1 WHERE id = ?2", now + micros_per_day, second.run_id);
  // A day ahead is more than the 90 seconds a lease can last, so the run does not count as live.
  EXPECT_NO_THROW(start_again(now));
}

TEST_F(ManagedRunsTest, TheLastIsTheLastThoughTheClockWentBack) {
  work(managed_runs::start(db, start(AgentKind::claude_code), now), "a", "First.");
  Start other = start(AgentKind::codex);
  // "Second." is thus dated almost a day before "First.". Sorting by time would name a as the last
  // session, and would put the new workstream behind the old one.
  now -= micros_per_day;
  work(managed_runs::start(db, other, now), "b", "Second.");
  EXPECT_EQ(managed_runs::start(db, start(AgentKind::crush), now).previous_native_session->native_session_id, "b");
  other.new_workstream = "other";
  const Started latest = managed_runs::start(db, other, now);
  EXPECT_EQ(workstreams::recent(db, other.checkout, 1, 0).front().workstream_id, latest.workstream_id);
}

}  // namespace
}  // namespace orvane
