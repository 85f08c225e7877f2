/*
 * Feeds hook events to one Tracker over a test store, then checks both the outcome it returns and
 * the rows it leaves in the tables. An event is built by read_event from a query and a JSON
 * payload, handed to process together with a caller, and judged afterwards by plain SQL. The tests
 * of one fixture share nothing, but within a test the reports build on each other: the same
 * session id ties them together, so their order is part of what is tested. Settings may be changed
 * between two reports, and the next one is judged by them.
 */
#include "hooks/tracker.h"

#include <fmt/format.h>
#include <gmock/gmock.h>

#include "store/sessions/handoffs.h"
#include "wiki/test_wiki.h"

namespace orvane::hooks {
namespace {

// Members are built in the order of their declaration, and the later ones take the earlier ones,
// so the store comes first and the tracker last. Moving a line up can hand out something that is
// not built yet.
struct TrackerTest : testing::Test {
  TestWiki memory;
  Store& store = memory.store;
  const Scope fallback = memory.project;
  Config config;
  AuthState auth{config.auth, store};
  ActiveProjects active_projects{config.auto_scope, fallback};
  SessionEnds ends{memory.wiki, memory.admission, config};
  Deliveries deliveries;
  Tracker tracker{{store, config, auth, active_projects, memory.sanitizer, memory.wiki, ends,
                   deliveries, "/home/anna"}};

  // Writes the user and returns a caller with the same id and name, so that checks of access find
  // the row that belongs to the caller.
  Caller add_user(std::string_view name) {
    const Uuid id = Uuid::generate();
    store.write("add", [&](db::Connection& db) {
      db.run("INSERT INTO users (id, username, created_at) VALUES (?1, ?2, 0)", id, name);
    });
    return {.actor = {.user = std::string(name)}, .level = AuthLevel::user, .user_id = id};
  }
  Outcome report(std::string_view event, std::string directory_of_agent, const Caller& caller = {},
                 json::Object payload = {}) {
    // An id that the test has put into the payload stays, since emplace does not replace:
    // {"session_id", "second"} wins over "s1". The directory is assigned instead, so there the
    // argument wins.
    payload.emplace("session_id", "s1");
    payload["cwd"] = directory_of_agent;
    return tracker.process(
        read_event({.event = std::string(event), .agent = "codex"}, std::move(payload)), caller);
  }
  // Reads a single column as text. Statements that count therefore append '' to make a string of
  // the number.
  std::vector<std::string> texts(std::string_view statement) {
    return store.read([&](db::Connection& db) { return db.all<std::string>(statement); });
  }
  // One name for each stored event, in the order in which they were inserted; a project that got
  // three events is named three times.
  std::vector<std::string> projects_of_observations() {
    return texts(
        "SELECT p.name FROM observations o JOIN projects p ON p.id = o.project_id ORDER BY "
        "o.rowid");
  }
};

using enum Outcome;
using testing::ElementsAre;

// A directory below the start, such as /srv/api/src, and an empty one both stay with api, while
// /srv/web moves the event to web. Once routing is sticky, the same /srv/web counts for api, where
// the session began.
TEST_F(TrackerTest, EventsFollowTheAgentUnlessItStaysNearItsStart) {
  EXPECT_EQ(report("session-start", "/srv/api"), stored);
  EXPECT_EQ(report("user-prompt", "/srv/api/src"), stored);
  EXPECT_EQ(report("user-prompt", ""), stored);
  EXPECT_EQ(report("user-prompt", "/srv/web"), stored);
  // The tracker was built before this change, so it must look at the settings anew for the events
  // that follow.
  config.routing.mid_session = MidSessionRouting::sticky;
  EXPECT_EQ(report("user-prompt", "/srv/web"), stored);
  EXPECT_EQ(report("session-end", "/srv/web"), stored);
  EXPECT_THAT(projects_of_observations(), ElementsAre("api", "api", "api", "web", "api", "api"));
}

// A batch gives one outcome for each event, in order, and a refused event does not stop the ones
// behind it. The project "new" never comes to be, because both events that name it are turned
// away.
TEST_F(TrackerTest, OfManyEventsEachIsOnItsOwn) {
  // Makes s1 a session of codex, so that the event of cursor with the same id collides with it.
  report("user-prompt", "/srv/api");
  const auto event = [](std::string session, std::string directory, HookQuery query) {
    query.agent = "cursor";
    return read_event(query, {{"session_id", std::move(session)}, {"cwd", std::move(directory)}});
  };
  std::vector<Event> events = {
      event("s2", "/srv/web", {.event = "user-prompt"}),
      event("s1", "/srv/new", {.event = "user-prompt"}),  // another agent's
      event("s3", "/srv/new", {.event = "session-end"}),  // never was there
      event("s2", "/srv/web", {.event = "session-end"}),
      event("s2", "/srv/web", {.event = "user-prompt"}),
  };
  std::vector<Outcome> outcomes;
  tracker.process(events, {}, {}, outcomes);
  EXPECT_THAT(outcomes, ElementsAre(stored, dropped_collision, ignored_end, stored, stored));
  EXPECT_THAT(texts("SELECT name FROM projects ORDER BY name"), ElementsAre("api", "scratch", "web"));

  // Makes the store itself fail for one kind of agent, which is different from an event that is
  // merely refused.
  store.write("break", [](db::Connection& db) {
    db.script("CREATE TRIGGER broken BEFORE INSERT ON sessions WHEN new.agent_kind = 'pi'"
              " BEGIN SELECT RAISE(ABORT, 'no'); END");
  });
  // The session needs a new id: the trigger fires on an insert into sessions, so the event has to
  // open a session of its own.
  events[1].agent = AgentKind::pi;
  events[1].session = "s4";
  outcomes.clear();
  EXPECT_THROW(tracker.process(events, {}, {}, outcomes), std::exception);
  // The outcome of the event before the failure is kept, so a caller can tell how far the batch
  // came.
  EXPECT_THAT(outcomes, ElementsAre(stored));
  // One from the first report, three from the first batch and one from the second, before it broke
  // off: 1 + 3 + 1 = 5.
  EXPECT_THAT(texts("SELECT COUNT(*) || '' FROM observations"), ElementsAre("5"));
}

// The end of an unknown session must not create the project of its directory; only the one that
// the test wiki starts with is there.
TEST_F(TrackerTest, AnEndLeavesNothingBehindWhereNothingWas) {
  EXPECT_EQ(report("session-end", "/srv/new"), ignored_end);
  EXPECT_THAT(texts("SELECT name FROM projects"), ElementsAre("scratch"));
}

TEST_F(TrackerTest, OnlySessionsWithWorkAreConsolidated) {
  // The jobs that this test counts depend on this setting.
  config.consolidate_on_session_end = true;
  report("session-start", "/srv/api");
  report("session-end", "/srv/api", {}, {{"occurred_at", "2025-03-01T12:00:00Z"}});
  // A start and an end without a prompt between them give nothing to consolidate, though the
  // session itself is closed.
  EXPECT_THAT(texts("SELECT state FROM session_consolidation_jobs"), ElementsAre());
  // Times are kept in microseconds since 1970: noon of 2025-03-01 in UTC is second 1740830400,
  // followed by six zeros.
  EXPECT_THAT(texts("SELECT CAST(ended_at AS TEXT) FROM sessions"),
              ElementsAre("1740830400000000"));
  report("user-prompt", "/srv/api");
  report("session-end", "/srv/api");
  EXPECT_THAT(texts("SELECT state FROM session_consolidation_jobs"), ElementsAre("pending"));
  report("user-prompt", "/srv/api");
  report("pre-compact", "/srv/api");
  // The second job comes from the compaction, not from an end. Of the two, just one may still be
  // pending, or the same session would be consolidated twice.
  EXPECT_THAT(texts("SELECT state FROM session_consolidation_jobs"), testing::UnorderedElementsAre("superseded", "pending"));
}

// --- What a session leaves behind ----------------------------------------------------------------

TEST_F(TrackerTest, AnEndLeavesAPageAndAHandoff) {
  report("user-prompt", "/srv/api", {}, {{"prompt", "Where is the cache?"}});
  EXPECT_EQ(report("session-end", "/srv/api"), stored);
  // The page takes its title from the prompt and is linked to the session by summary_page_id.
  EXPECT_THAT(texts("SELECT pg.title FROM sessions s JOIN pages pg ON pg.id = s.summary_page_id"),
              ElementsAre("Where is the cache?"));
  EXPECT_THAT(texts("SELECT next_steps FROM handoffs"),
              ElementsAre(R"(["Continue from (mid-task exit): Where is the cache?"])"));
  // Nothing has happened since the last end, so a second one is ignored and writes nothing.
  EXPECT_EQ(report("session-end", "/srv/api"), ignored_end);

  report("user-prompt", "/srv/api", {}, {{"prompt", "And the index?"}});
  EXPECT_EQ(report("session-end", "/srv/api"), stored);
  // Work after an end gets a page of its own; the first page is not overwritten.
  EXPECT_THAT(texts("SELECT COUNT(*) || '' FROM pages WHERE path LIKE 'sessions/%'"),
              ElementsAre("2"));
  // The table holds one row after two ends, so open handoffs do not pile up.
  EXPECT_THAT(texts("SELECT state FROM handoffs"), ElementsAre("open"));
}

// In any language, and whether it stands in the same session or in one of its own.
TEST_F(TrackerTest, SmallTalkDoesNotStandForTheWork) {
  const std::string work = "Mend the payment page of Zanzibar, which shows no prices";
  for (const char* said : {"good morning, what were we up to?", "bom dia", "o que falta fazer?", "où en étions-nous ?",
                           "lovely, thanks", "perfeito", "下一步？"}) {
    // Each round has a session with real work and then one in which only small talk was said. The
    // newest handoff must still name the work, next to what was said last.
    report("user-prompt", "/srv/api", {}, {{"prompt", work}, {"session_id", "first"}});
    report("session-end", "/srv/api", {}, {{"session_id", "first"}});
    report("user-prompt", "/srv/api", {}, {{"prompt", said}, {"session_id", "second"}});
    report("session-end", "/srv/api", {}, {{"session_id", "second"}});
    // Handoffs written in the same microsecond are told apart by rowid, so the latest row is the
    // one from this round.
    const auto steps = texts("SELECT next_steps FROM handoffs ORDER BY created_at DESC, rowid DESC LIMIT 1");
    EXPECT_THAT(steps, ElementsAre(testing::AllOf(testing::HasSubstr(work), testing::HasSubstr(said)))) << said;
  }
  // Where nothing is small talk, the handoff strings the prompts together in order, even one as
  // short as "show".
  report("user-prompt", "/srv/api", {}, {{"prompt", work}});
  report("user-prompt", "/srv/api", {}, {{"prompt", "now the login page"}});
  report("user-prompt", "/srv/api", {}, {{"prompt", "show"}});
  report("session-end", "/srv/api");
  EXPECT_THAT(texts("SELECT next_steps FROM handoffs ORDER BY created_at DESC, rowid DESC LIMIT 1"),
              ElementsAre(fmt::format(R"(["Continue from: {} / then: now the login page / then: show"])", work)));
}

// The single tool call in lib earns that project no handoff, while a prompt in api and another in
// web earn one each, with the words that were said there.
TEST_F(TrackerTest, EachProjectInWhichASessionWorkedGetsAHandoff) {
  report("user-prompt", "/srv/api", {}, {{"prompt", "Add the field"}});
  report("post-tool-use", "/srv/lib");  // a look at how others did it
  report("user-prompt", "/srv/web", {}, {{"prompt", "Now show it"}});
  report("session-end", "/srv/api");
  EXPECT_THAT(texts("SELECT p.name || ': ' || next_steps FROM handoffs h"
                    " JOIN projects p ON p.id = h.project_id ORDER BY p.name"),
              ElementsAre(R"(api: ["Continue from (mid-task exit): Add the field"])",
                          R"(web: ["Continue from (mid-task exit): Now show it"])"));
}

// No prompt was given in web, but three tool calls were made there, so its handoff borrows the
// prompt from /home/anna. Compare the test above, where one call was too few.
TEST_F(TrackerTest, WorkThatWasAskedForElsewhereIsHandedOnWhereItWasDone) {
  report("user-prompt", "/home/anna", {}, {{"prompt", "Show the field"}});
  for (int i = 0; i < 3; ++i) report("post-tool-use", "/srv/web");
  report("session-end", "/home/anna");
  EXPECT_THAT(texts("SELECT next_steps FROM handoffs h JOIN projects p ON p.id = h.project_id"
                    " WHERE p.name = 'web'"),
              ElementsAre(R"(["Continue from (mid-task exit): Show the field"])"));
}

TEST_F(TrackerTest, AHandoffThatTheAgentNeverSawWaitsAgain) {
  // Opens the session, without which the lookup below would find nothing to dereference.
  report("session-start", "/srv/api");
  const Uuid id = store.write("hand over", [&](db::Connection& db) {
    const Scope api = sessions::find(db, session_uuid_from_native("s1"))->scope;
    const Uuid handoff = handoffs::begin(db, {.scope = api, .from_agent = AgentKind::pi}, 1);
    // Accepted here, the handoff is no longer open, so finding it open at the end shows that it
    // was put back.
    handoffs::accept(db, handoff, {.scope = api, .agent = AgentKind::codex}, 2);
    return handoff;
  });
  // Ties the request r1 to the handoff. The request r2 is reported as unread before it has been
  // tied to any, which is why adding it later fails.
  EXPECT_TRUE(deliveries.add("r1", id));
  for (const char* request : {"r1", "r2"})
    EXPECT_EQ(tracker.process(read_event({.event = "other", .unread_answer = request}, {}), {}), stored);
  EXPECT_THAT(texts("SELECT state FROM handoffs"), ElementsAre("open"));
  EXPECT_THAT(projects_of_observations(), ElementsAre("api")) << "it is no event of the session";
  EXPECT_FALSE(deliveries.add("r2", id)) << "it comes too late";
}

// The limit lies in 2096 and the claimed time in 2099, so the row is found only if the claimed
// time was not taken over as it stands.
TEST_F(TrackerTest, TheFutureHidesNothing) {
  report("user-prompt", "/srv/api", {}, {{"occurred_at", "2099-03-01T12:00:00Z"}});
  EXPECT_THAT(texts("SELECT title FROM observations WHERE created_at < 4000000000000000"),
              testing::SizeIs(1));
}

TEST_F(TrackerTest, ASessionThatIsKeptOutStaysOut) {
  const auto prompt = [](std::string session) {
    return read_event({.event = "user-prompt", .agent = "grok"},
                      {{"session_id", std::move(session)}, {"cwd", "/srv/api"}});
  };
  tracker.process(prompt("parent"), {});
  // Keeping a session out is remembered by its id: later prompts of the child are dropped, while
  // the parent, with the same agent and directory, goes on.
  tracker.keep_out(prompt("child"), {});
  EXPECT_EQ(tracker.process(prompt("child"), {}), dropped_invalid);
  EXPECT_EQ(tracker.process(prompt("parent"), {}), stored);
}

TEST_F(TrackerTest, AnEndThatWasCutOffIsMadeUpForOnce) {
  report("user-prompt", "/srv/api");
  const Event end = read_event({.event = "session-end", .agent = "codex", .ingest_key = "k1"},
                               {{"session_id", "s1"}, {"cwd", "/srv/api"}});
  EXPECT_EQ(tracker.process(end, {}), stored);
  // As a server leaves it that is killed before the page is written.
  store.write("forget", [](db::Connection& db) {
    // Takes back the closing of the session and the completion of the key, but leaves the
    // observation, page and handoff in place, so the repeated end has to find these again and not
    // add to them.
    db.run("UPDATE sessions SET ended_at = NULL, summary_page_id = NULL");
    db.run("UPDATE ingest_keys SET completed_at = NULL");
  });
  // The same ingest key is known but not completed, so the work is taken up again instead of being
  // stored as a new event.
  EXPECT_EQ(tracker.process(end, {}), resumed);
  EXPECT_THAT(texts("SELECT path FROM sessions s JOIN pages pg ON pg.id = s.summary_page_id"
                    " WHERE ended_at IS NOT NULL"),
              ElementsAre("sessions/" + session_uuid_from_native("s1").text() + ".md"));
  EXPECT_THAT(texts("SELECT kind FROM observations"), ElementsAre("user-prompt", "session-end"));
  EXPECT_THAT(texts("SELECT path FROM pages"), testing::SizeIs(1));
  EXPECT_THAT(texts("SELECT state FROM handoffs"), ElementsAre("open"));
}

TEST_F(TrackerTest, APageIsWrittenBeforeTheAgentForgets) {
  report("user-prompt", "/srv/api", {}, {{"prompt", "Where is the cache?"}});
  EXPECT_THAT(texts("SELECT title FROM pages"), ElementsAre());
  // Compaction writes the page while the session stays open, and it leaves no handoff, as the same
  // agent goes on.
  report("pre-compact", "/srv/api");
  EXPECT_THAT(texts("SELECT title FROM pages"), ElementsAre("Where is the cache?"));
  EXPECT_THAT(texts("SELECT id FROM sessions WHERE ended_at IS NOT NULL"), ElementsAre());
  EXPECT_THAT(texts("SELECT state FROM handoffs"), ElementsAre());
}

TEST_F(TrackerTest, CallsThatNameNoProjectMeanTheOneThatIsWorkedOn) {
  // Asks by the session's id alone, with the first part left empty.
  const auto active = [&] { return active_projects.of({"", "s1"}).scope; };
  report("user-prompt", "/srv/old", {}, {{"occurred_at", "2025-03-01T12:00:00Z"}});
  EXPECT_EQ(active(), fallback) << "an import says nothing of today";
  report("user-prompt", "/srv/api");
  const Scope api = active();
  EXPECT_NE(api, fallback);
  report("user-prompt", "/srv/web");
  EXPECT_NE(active(), api);
}

TEST_F(TrackerTest, PeopleReachOnlyTheirProjectsAndSessions) {
  const Caller anna = add_user("anna"), ben = add_user("ben");
  const Scope vault = memory.add_project("vault");
  // Neither user has been let into the vault, so its restriction applies to both of them.
  store.write("restrict", [&](db::Connection& db) {
    db.run("UPDATE projects SET access_mode = 'restricted' WHERE id = ?1", vault.project);
  });
  EXPECT_EQ(report("user-prompt", "/srv/vault", anna), dropped_unauthorized);
  EXPECT_EQ(report("user-prompt", "/srv/api", anna), stored);
  EXPECT_EQ(report("user-prompt", "/srv/api", ben), stored) << "with the same session: each has one";
  EXPECT_EQ(report("user-prompt", "/srv/api", ben), stored);
  // The number behind the name is the count of events: one for anna and two for ben, in separate
  // sessions although both reported "s1".
  EXPECT_THAT(texts("SELECT s.actor_user || COUNT(*) FROM observations o JOIN sessions s ON s.id = o.session_id"
                    " GROUP BY s.id ORDER BY s.actor_user"),
              ElementsAre("user:anna1", "user:ben2"));

  Event recovery = read_event({.event = "stop", .agent = "codex", .all_owners = "1"},
                              {{"session_id", "s1"}, {"cwd", "/srv/api"}});
  // Ben has a session s1 of his own, yet an event for all owners is refused to him and accepted
  // from the root level.
  EXPECT_EQ(tracker.process(recovery, ben), dropped_collision);
  EXPECT_EQ(tracker.process(recovery, {.level = AuthLevel::root}), stored);
}

}  // namespace
}  // namespace orvane::hooks
