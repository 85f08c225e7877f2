/*
 * Tests the handoffs against a database, with a clock that the tests move by hand. The fixture
 * gives two projects, sessions and short forms of the calls; a test writes handoffs and
 * observations in a chosen order, then checks which summary is offered or still open. Since the
 * code compares dates, the order of the calls and the steps of the clock are part of each case.
 */
#include "store/sessions/handoffs.h"

#include <gmock/gmock.h>

#include "store/sessions/sessions.h"
#include "store/test_database.h"

namespace orvane {
namespace {

using handoffs::Handoff;
using handoffs::NewHandoff;
using handoffs::Receiver;
using testing::ElementsAre;
using testing::UnorderedElementsAre;

constexpr Micros minute = 60 * micros_per_second;

// begin(), leave() and accept() move the clock on by a microsecond first, so a later call has a
// later date. next_for() and work() use the time as it stands, so a test must move it where two
// events should differ. The clock starts at the real time, because part of the code asks for that
// itself.
struct HandoffsTest : DatabaseTest {
  const Scope api = add_project("default", {.name = "api"});
  const Scope web = add_project("default", {.name = "web"});
  Micros now = now_micros();

  NewHandoff handoff(std::string summary, std::optional<Uuid> session = {},
                     std::optional<std::string> directory = {}) {
    return {.scope = api,
            .from_agent = AgentKind::claude_code,
            .from_session = session,
            .directory = std::move(directory),
            .summary = std::move(summary)};
  }
  Uuid begin(const NewHandoff& handoff) { return handoffs::begin(db, handoff, ++now); }
  std::optional<Uuid> leave(const NewHandoff& handoff) {
    return handoffs::leave(db, handoff, ++now);
  }
  // Ended without any work, so what it leaves is dated with the time of the call, and a newer one
  // in the same directory may take its place.
  Uuid ended_session() {
    const Uuid session = add_session(api);
    sessions::end(db, session, {}, now);
    return session;
  }
  // Writes the row directly, which lets a test choose any kind and date it by the test's clock.
  void work(const Uuid& session, std::string_view kind = "user-prompt") {
    db.run(
        "INSERT INTO observations (id, session_id, workspace_id, project_id, kind, title, body,"
        " importance, created_at) VALUES (?1, ?2, ?3, ?4, ?5, '', '', 5, ?6)",
        Uuid::generate(), session, api.workspace, api.project, kind, now);
  }

  Receiver receiver(std::optional<std::string> directory = {}) {
    return {.scope = api, .agent = AgentKind::codex, .directory = std::move(directory)};
  }
  std::string next_for(const Receiver& receiver) {
    const auto next = handoffs::next_for(db, receiver, now);
    return next ? next->summary : "none";
  }
  bool accept(const Uuid& id, const Receiver& receiver) {
    return handoffs::accept(db, id, receiver, ++now).has_value();
  }
  // Reads the table itself, past owners and limits. It asks for no order, so tests that expect
  // several summaries compare them without one.
  std::vector<std::string> open() {
    return db.all<std::string>("SELECT summary FROM handoffs WHERE state = 'open'");
  }
};

TEST_F(HandoffsTest, WhatAClockThatWasAheadHasDatedIsNotTheLatest) {
  // Eight hours ahead, the session gets "zebra" and "walrus" is left. Back at the right time, that
  // delivery must not block the session, and "penguin" must win although its date is earlier.
  // Accepting it also expires "walrus", which lies in the directory above.
  now += 8 * 60 * minute;
  const Uuid tired = ended_session();
  Receiver again = receiver();
  again.session = tired;
  EXPECT_TRUE(accept(begin(handoff("zebra")), again));
  leave(handoff("walrus", ended_session(), "/a"));
  now = now_micros();
  const auto left = leave(handoff("penguin", ended_session(), "/a/b"));
  EXPECT_EQ(next_for(again), "penguin");
  EXPECT_TRUE(accept(*left, again));
  EXPECT_THAT(open(), ElementsAre());
}

TEST_F(HandoffsTest, IsReadAsItWasWritten) {
  NewHandoff written = handoff("Stopped at the parser", add_session(api), "/srv/api/");
  written.owner = "user:anna";
  // Each limit is passed on purpose: 20,000 bytes come back as 16,384 and 300 items as 256. The
  // slash at the end of the directory is gone too.
  written.open_questions = {"Why \"two\"?", std::string(20'000, 'a')};
  written.next_steps = std::vector<std::string>(300, "again");
  const Uuid id = begin(written);

  const auto read = handoffs::find(db, api, id, {.owner = "user:anna"});
  ASSERT_TRUE(read);
  EXPECT_EQ(read->summary, written.summary);
  EXPECT_EQ(read->directory, "/srv/api");
  EXPECT_EQ(read->from_session, written.from_session);
  EXPECT_EQ(read->open_questions[0], written.open_questions[0]);
  EXPECT_EQ(read->open_questions[1].size(), 16384);
  EXPECT_EQ(read->next_steps.size(), 256);
  EXPECT_EQ(read->created_at, now);
  // Seeing the handoffs of all owners doesn't open those of another project.
  EXPECT_FALSE(handoffs::find(db, web, id, {.sees_all = true}));
}

TEST_F(HandoffsTest, ASessionLeavesOneThatIsWrittenAnew) {
  const Uuid session = add_session(api);
  const auto first = leave(handoff("first turn", session));
  EXPECT_EQ(leave(handoff("second turn", session)), first);
  EXPECT_THAT(open(), ElementsAre("second turn"));

  // What the agent began replaces what the session had left, and while it is open the next turn
  // leaves nothing.
  begin(handoff("asked for", session));
  EXPECT_THAT(open(), ElementsAre("asked for"));
  EXPECT_EQ(leave(handoff("third turn", session)), std::nullopt);
  EXPECT_THAT(open(), ElementsAre("asked for"));
}

TEST_F(HandoffsTest, WorkThatSomebodyGotIsNotHandedOverAgain) {
  const Uuid session = add_session(api);
  const Uuid asked_for = begin(handoff("asked for", session));
  ++now;
  // Both notes are later than the handoff, but they belong to the turn that wrote it, so they
  // don't count as new work. The prompt after the delivery does, and then the session leaves one
  // again.
  work(session);  // the request for it, reported when the turn is over
  ++now;
  work(session, "stop");
  EXPECT_TRUE(accept(asked_for, receiver()));
  EXPECT_EQ(leave(handoff("the same", session)), std::nullopt);
  work(session);
  EXPECT_TRUE(leave(handoff("new work", session)));
}

TEST_F(HandoffsTest, ANewOneTakesThePlaceOfWhatEndedSessionsLeftThere) {
  NewHandoff bens = handoff("ben's", ended_session(), "/srv");
  bens.owner = "user:ben";
  leave(bens);
  leave(handoff("elsewhere", ended_session(), "/srv/web"));
  begin(handoff("asked for", ended_session(), "/srv"));
  leave(handoff("still open", add_session(api), "/srv"));
  leave(handoff("old", ended_session(), "/srv"));
  // Of all these only "old" goes: same directory once the last slash is off, same owner, and an
  // ended session. The others differ in one point each: owner, directory, begun by an agent, or a
  // session that is still open.
  leave(handoff("new", ended_session(), "/srv/"));
  EXPECT_THAT(open(),
              UnorderedElementsAre("ben's", "elsewhere", "asked for", "still open", "new"));
}

TEST_F(HandoffsTest, TheLastOfSeveralSessionsTellsOfTheOthers) {
  // Left before the two sessions started, so it isn't mentioned although it lies in the same
  // place.
  leave(handoff("long over", ended_session()));
  now += minute;
  const Uuid anna = ended_session(), ben = ended_session();
  for (const Uuid& session : {anna, ben}) work(session, "session-start");
  now += minute;
  for (const Uuid& session : {anna, ben}) work(session);
  leave(handoff("leeks\n\nDone.", ben));
  // "leeks" has the same date as the last work of this session, which is just within the bound. It
  // expires here and lives on as one line with the page of its session.
  leave(handoff("beans", anna));
  EXPECT_THAT(open(), ElementsAre(fmt::format("beans\n\nAt the same time another session was at: leeks (`sessions/{}.md`)",
                                              ben.text())));
}

TEST_F(HandoffsTest, TheNextIsForTheDirectoryUnlessAnAgentBeganIt) {
  leave(handoff("srv", ended_session(), "/srv"));
  leave(handoff("api", ended_session(), "/srv/api"));
  EXPECT_EQ(next_for(receiver("/srv/api/src")), "api");
  // A name that merely begins the same isn't a directory below, so /srv/apis gets what was left in
  // /srv.
  EXPECT_EQ(next_for(receiver("/srv/apis")), "srv");
  EXPECT_EQ(next_for(receiver("/home")), "none");
  EXPECT_EQ(handoffs::next_elsewhere(db, receiver("/home"), now)->summary, "api");
  EXPECT_EQ(handoffs::next_elsewhere(db, receiver("/srv/api"), now), std::nullopt);
  EXPECT_EQ(next_for(receiver()), "api");

  const Uuid session = add_session(api);
  // Its directory is /opt, yet it reaches /home, as an agent began it. The session that wrote it
  // doesn't get it back and is offered "later" instead.
  begin(handoff("asked for", session, "/opt"));
  leave(handoff("later", ended_session(), "/srv"));
  EXPECT_EQ(next_for(receiver("/home")), "asked for");
  Receiver its_author = receiver("/srv");
  its_author.session = session;
  EXPECT_EQ(next_for(its_author), "later");
}

TEST_F(HandoffsTest, ASessionAtWorkKeepsItsOwn) {
  const Uuid session = add_session(api);
  work(session);
  leave(handoff("turn", session));
  EXPECT_EQ(next_for(receiver()), "none");
  // Eleven minutes, just past the ten after which a silent session is taken to have stopped.
  now += 11 * minute;
  EXPECT_EQ(next_for(receiver()), "turn");
}

TEST_F(HandoffsTest, OnlyTheOneThatTellsOfTheLatestWorkIsGiven) {
  const Uuid first = add_session(api), second = add_session(api);
  work(first);
  leave(handoff("first", first, "/srv"));
  sessions::end(db, first, {}, ++now);
  ++now;
  work(second);
  sessions::end(db, second, {}, ++now);
  leave(handoff("second", second, "/srv"));
  // Closed last, but dated by its own last work, which is older than that of the second session.
  leave(handoff("first", first, "/srv"));
  EXPECT_EQ(next_for(receiver("/srv")), "second") << "whichever was closed last";

  Receiver anew = receiver("/srv");
  // This keeps away what sessions left by themselves, but not what an agent began, as the end of
  // the test shows.
  anew.from_conversation = true;
  EXPECT_EQ(next_for(anew), "none");
  ++now;
  work(second);
  EXPECT_EQ(next_for(receiver("/srv")), "none") << "its session went on and was cut off";
  begin(handoff("asked for", first));
  EXPECT_EQ(next_for(anew), "asked for");
}

TEST_F(HandoffsTest, IsAcceptedOnce) {
  const Uuid id = begin(handoff("one"));
  Receiver first = receiver();
  first.session = add_session(api);
  first.visibility.owner = "user:anna";
  const auto accepted = handoffs::accept(db, id, first, now);
  ASSERT_TRUE(accepted);
  EXPECT_EQ(accepted->state, HandoffState::accepted);
  EXPECT_EQ(accepted->accepted_by, AgentKind::codex);
  EXPECT_EQ(accepted->accepted_by_owner, "user:anna");
  EXPECT_EQ(handoffs::accepted_by(db, api, *first.session), id);

  // Only a microsecond has passed, so it can't yet count as unused, though the first session did
  // nothing with it.
  EXPECT_FALSE(accept(id, receiver()));
}

TEST_F(HandoffsTest, ASessionGetsAnotherOnlyIfThatIsNewer) {
  const Uuid older = begin(handoff("older"));
  Receiver busy = receiver();
  busy.session = add_session(api);
  EXPECT_TRUE(accept(begin(handoff("one")), busy));
  EXPECT_EQ(next_for(busy), "none");
  // Written before the session got "one", so it is refused even though it is open. It stays for
  // others: the receiver without a session gets it at the end.
  EXPECT_FALSE(accept(older, busy));
  const Uuid back = begin(handoff("back again"));
  EXPECT_EQ(next_for(busy), "back again");
  EXPECT_TRUE(accept(back, busy));
  EXPECT_EQ(next_for(receiver()), "older");
}

TEST_F(HandoffsTest, WhatMayBeLostWithAServerIsGivenToTheSameSessionAgain) {
  Receiver first = receiver();
  first.session = add_session(api);
  // An hour back puts the delivery before the start of the server, which is the start of this
  // program here.
  now -= 60 * minute;  // before this program began
  const Uuid id = begin(handoff("one"));
  EXPECT_TRUE(accept(id, first));
  now += 60 * minute;
  Receiver second = receiver();
  second.session = add_session(api);
  EXPECT_EQ(next_for(second), "one") << "the first was only opened";

  // One prompt means that the first session uses the handoff, so the second can't have it. The
  // first may still take it again, as this is its first turn since.
  work(*first.session, "user-prompt");
  EXPECT_EQ(next_for(second), "none");
  EXPECT_FALSE(accept(id, second));
  EXPECT_EQ(next_for(first), "one");
  // Tries the second delivery, whose date is after the start of the server, and takes it back so
  // that the other way to lose the claim can be tested from the same state.
  db.run("SAVEPOINT answered");
  EXPECT_TRUE(accept(id, first));
  EXPECT_EQ(next_for(first), "none") << "now it has it for sure";
  db.run("ROLLBACK TO answered");
  work(*first.session, "stop");
  EXPECT_EQ(next_for(first), "none") << "it has gone on without asking";
}

TEST_F(HandoffsTest, WhoeverComesBackToASessionGetsOne) {
  Receiver back = receiver();
  back.session = ended_session();
  const Uuid id = begin(handoff("one"));
  EXPECT_EQ(next_for(back), "one");
  EXPECT_TRUE(accept(id, back));

  sessions::end_without_work(db, *back.session, now);
  // Given back, it no longer counts as a delivery to this session, which may therefore take it
  // again. After real work it stays taken, as the end of the test shows.
  EXPECT_THAT(open(), ElementsAre("one")) << "nothing was done with it";
  EXPECT_TRUE(accept(id, back));
  work(*back.session);
  sessions::end(db, *back.session, {}, ++now);
  sessions::end_without_work(db, *back.session, now);
  EXPECT_THAT(open(), ElementsAre());
}

TEST_F(HandoffsTest, WhatWasWorkedWithStaysTakenWhateverTheClockSays) {
  Receiver busy = receiver();
  busy.session = add_session(api);
  begin(handoff("one"));
  // The delivery is dated two hours ahead, so the work that follows seems to come long before it.
  // It must still count as work with the handoff, or the handoff would wait again.
  now += 120 * minute;
  EXPECT_TRUE(accept(*db.one<Uuid>("SELECT id FROM handoffs"), busy));
  now -= 120 * minute;
  work(*busy.session);
  sessions::end(db, *busy.session, {}, ++now);
  EXPECT_EQ(sessions::end_without_work(db, *busy.session, ++now), std::nullopt);
}

TEST_F(HandoffsTest, WhatIsOlderThanTheAcceptedOneExpires) {
  // Uses the directory as the summary too, so the expected list at the end reads as places.
  const auto leave_in = [&](std::string directory, const Uuid& session) {
    return *leave(handoff(directory, session, directory));
  };
  const Uuid busy = add_session(api);
  leave_in("/", busy);
  leave_in("/srv", ended_session());
  leave_in("/opt", ended_session());
  const Uuid accepted = leave_in("/srv/api", ended_session());
  leave_in("/srv/api/src", ended_session());
  work(busy);
  // Only "/srv" expires. "/" belongs to a session at work, "/opt" is somewhere else, and
  // "/srv/api/src" is newer than the accepted one.
  EXPECT_TRUE(accept(accepted, receiver("/srv/api/src")));
  EXPECT_THAT(open(), UnorderedElementsAre("/", "/opt", "/srv/api/src"));
}

TEST_F(HandoffsTest, PeopleReachTheirOwnAndThoseOfNobody) {
  const auto of = [&](std::optional<std::string> owner) {
    NewHandoff owned = handoff(owner.value_or("shared"));
    owned.owner = owner;
    return begin(owned);
  };
  const Uuid annas = of("user:anna");
  of("user:ben");
  // The date of Ben's handoff. Expiring up to it as Ben takes just that one: Anna's is older but
  // hidden from him, and the shared one is newer.
  const Micros before_last = now;
  of({});
  const auto listed = [&](const OwnerVisibility& visibility) {
    std::vector<std::string> summaries;
    for (const Handoff& handoff :
         handoffs::open(db, api, visibility, handoffs::Order::newest_first, 2))
      summaries.push_back(handoff.summary);
    return summaries;
  };
  const OwnerVisibility ben{.owner = "user:ben"};
  EXPECT_THAT(listed(ben), ElementsAre("shared", "user:ben"));
  EXPECT_THAT(listed({}), ElementsAre("shared"));
  // Anna's would be visible here as well, but it is the oldest of three and the limit is two.
  EXPECT_THAT(listed({.sees_all = true}), ElementsAre("shared", "user:ben"));

  Receiver receiving = receiver();
  receiving.visibility = ben;
  EXPECT_FALSE(accept(annas, receiving));
  EXPECT_FALSE(handoffs::cancel(db, api, annas, ben, now));
  EXPECT_EQ(handoffs::expire(db, api, ben, before_last, {}, now), 1);
  EXPECT_EQ(handoffs::expire(db, api, ben, {}, {}, now), 1);
  EXPECT_THAT(open(), ElementsAre("user:anna"));
  EXPECT_TRUE(handoffs::cancel(db, api, annas, {.sees_all = true}, now));
  EXPECT_FALSE(handoffs::cancel(db, api, annas, {.sees_all = true}, now));
}

}  // namespace
}  // namespace orvane
