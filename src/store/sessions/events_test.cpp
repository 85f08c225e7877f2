/*
 * Sends events through sessions::admit on a test database and checks the answer, the stored rows
 * and what follows from them. The fixture keeps one session id and one clock: `event` builds a
 * plain event of that session in api, `in` puts it into another project, and `admit` moves the
 * clock on. The later tests go beyond admit to the end of a session, the queue of ended sessions
 * and the counting of tokens, with admitted events as their starting point.
 */
#include "store/sessions/events.h"

#include <gmock/gmock.h>

#include "store/projects/tombstones.h"
#include "store/sessions/consolidation_queue.h"
#include "store/sessions/ingest_keys.h"
#include "store/sessions/purge.h"
#include "store/sessions/usage.h"
#include "store/test_database.h"

namespace orvane {
namespace {

using sessions::Admission;
using testing::ElementsAre;

struct SessionEventsTest : DatabaseTest {
  const Scope api = add_project("default", {.name = "api"});
  const Scope web = add_project("default", {.name = "web"});
  Uuid session = Uuid::generate();
  Micros now = now_micros();

  sessions::Event event(HookEvent kind, std::string title = "title") {
    return {
        .session = {.id = session,
                    .scope = api,
                    .agent = AgentKind::codex,
                    .directory = "/srv/api"},
        .observation = {.session = session, .scope = api, .kind = kind, .title = std::move(title)},
        .visibility = {}};
  }
  // Both scopes change together. admit compares the session's scope when it judges an end, but
  // stores by that of the observation.
  sessions::Event in(const Scope& scope, std::string directory, sessions::Event event) {
    event.session.scope = event.observation.scope = scope;
    event.session.directory = std::move(directory);
    return event;
  }
  Admission admit(sessions::Event event) {
    // The clock moves on before every event. One with the same time as the end of its session
    // would count as from before it, and admit would clear ended_at.
    return sessions::admit(db, std::move(event), ++now).how;
  }
  // OtherAgent is a StoreError too, so its kind would come out here as well.
  StoreError::Kind refusal(sessions::Event event) {
    try {
      admit(std::move(event));
    } catch (const StoreError& error) {
      return error.kind();
    }
    return {};
  }
  int observations_in(const Scope& scope) {
    return db.value<int>("SELECT COUNT(*) FROM observations WHERE project_id = ?1", scope.project);
  }
};

TEST_F(SessionEventsTest, ASessionBeginsWithItsFirstEventAndStaysWhereItBegan) {
  EXPECT_EQ(admit(event(HookEvent::user_prompt)), Admission::stored);
  EXPECT_EQ(admit(in(web, "/srv/web", event(HookEvent::post_tool_use))), Admission::stored);
  EXPECT_EQ(admit(in(web, "/srv/web", event(HookEvent::subagent_stop))), Admission::stored);

  const auto stored = sessions::find(db, session);
  EXPECT_EQ(stored->scope, api);
  EXPECT_EQ(stored->directory, "/srv/api");
  EXPECT_EQ(observations_in(api), 1);
  EXPECT_EQ(observations_in(web), 2);
  // The trust class goes by the kind of event, and subagent_stop is stored as `other`.
  EXPECT_THAT(db.all<std::string>("SELECT kind || ' ' || trust_class FROM observations"),
              ElementsAre("user-prompt operator_authored", "post-tool-use tool_result",
                          "other model_generated"));
}

TEST_F(SessionEventsTest, AnotherAgentOrOwnerDoesNotGetIn) {
  sessions::Event first = event(HookEvent::user_prompt);
  first.session.owner = first.visibility.owner = "user:anna";
  admit(first);

  // A copy that differs in nothing but the agent. admit checks the owner first, so the owner has
  // to fit for the agent to be looked at.
  sessions::Event other = first;
  other.session.agent = AgentKind::cursor;
  try {
    admit(other);
    // Without this the test would pass if nothing were thrown.
    ADD_FAILURE();
  } catch (const sessions::OtherAgent& error) {
    EXPECT_EQ(error.agent(), AgentKind::codex);
  }
  for (const OwnerVisibility& visibility :
       {OwnerVisibility{}, OwnerVisibility{.owner = "user:ben"}}) {
    // A fresh event has the right agent again, so the refusal can come from the owner alone. An
    // event without an owner is kept out just like ben's.
    other = event(HookEvent::user_prompt);
    other.visibility = visibility;
    EXPECT_EQ(refusal(other), StoreError::Kind::session_collision);
  }
  // The event still names no owner. That does not matter, as admit asks whether anna's session is
  // visible, not who is reported.
  other.visibility = {.sees_all = true};
  EXPECT_EQ(admit(other), Admission::stored);
}

TEST_F(SessionEventsTest, APurgedSessionDoesNotComeBack) {
  tombstones::keep_out(db, session, api.project);
  EXPECT_EQ(refusal(event(HookEvent::stop)), StoreError::Kind::session_purged);
  // The session is kept out of api and not of the whole database, so its id can still begin a
  // session in web.
  EXPECT_EQ(admit(in(web, "/srv/web", event(HookEvent::stop))), Admission::stored);

  // Purging has the same effect for web that keep_out had for api.
  sessions::purge(db, session, web, {}, now);
  EXPECT_EQ(refusal(in(web, "/srv/web", event(HookEvent::stop))), StoreError::Kind::session_purged);
}

TEST_F(SessionEventsTest, AnEndBelongsToASessionThatIsThereAndHasWorked) {
  const auto end = event(HookEvent::session_end);
  EXPECT_EQ(admit(end), Admission::unknown_end);
  // An end for an unknown session is answered before anything is begun, so it leaves no row
  // behind.
  EXPECT_FALSE(sessions::find(db, session));

  admit(event(HookEvent::user_prompt));
  // Both the project and the directory differ here. One of them alone would not make the end
  // foreign.
  EXPECT_EQ(admit(in(web, "/srv/web", end)), Admission::foreign_end);
  EXPECT_EQ(admit(in(web, "/srv/api/", end)), Admission::stored) << "the same directory";
  // The prompt and the end. The end was reported from web, but admit put it into the session's own
  // project.
  EXPECT_EQ(observations_in(api), 2);

  // admit merely stores the observation of an end. Marking the session as ended is a separate
  // call.
  sessions::end(db, session, {}, now);
  // A stop after the end is stored but does not count as going on, so the next end is a repeated
  // one. The tool use further down does count.
  EXPECT_EQ(admit(event(HookEvent::stop)), Admission::stored);
  EXPECT_EQ(admit(end), Admission::repeated_end);
  EXPECT_EQ(admit(event(HookEvent::pre_tool_use)), Admission::stored);
  EXPECT_EQ(admit(end), Admission::stored) << "it went on after its end";
}

TEST_F(SessionEventsTest, AKeyedEventIsStoredOnce) {
  sessions::Event keyed = event(HookEvent::user_prompt);
  keyed.key = "k1";
  EXPECT_EQ(admit(keyed), Admission::stored);
  // The key was claimed but not completed, so the caller learns that what follows from the event
  // may still have to be done. After complete it is a mere replay.
  EXPECT_EQ(admit(keyed), Admission::resumed);
  ingest_keys::complete(db, api.project, "k1", now);
  EXPECT_EQ(admit(keyed), Admission::replayed);
  EXPECT_EQ(observations_in(api), 1);
  EXPECT_EQ(admit(in(web, "/srv/web", keyed)), Admission::stored) << "keys belong to a project";

  now += 31 * micros_per_day;
  EXPECT_EQ(admit(keyed), Admission::stored) << "after a month it is forgotten";
}

TEST_F(SessionEventsTest, AKeyOfARecoveryIsBoundToItsEventForGood) {
  sessions::Event keyed = event(HookEvent::user_prompt);
  // `recovery_` and 55 letters make 64 characters. Unlike `k1` above, such a key is still known
  // after 31 days.
  keyed.key = "recovery_" + std::string(55, 'a');
  EXPECT_EQ(admit(keyed), Admission::stored);
  now += 31 * micros_per_day;
  EXPECT_EQ(admit(keyed), Admission::resumed);
  keyed.observation.title = "[REDACTED]";
  EXPECT_EQ(admit(keyed), Admission::resumed) << "its user knows of more secrets now";
  // With a new id the event would begin a session of its own and passes the checks on owner and
  // agent. The refusal comes from the key, which is bound to the first session.
  keyed.session.id = keyed.observation.session = Uuid::generate();
  EXPECT_EQ(refusal(keyed), StoreError::Kind::session_collision);
}

TEST_F(SessionEventsTest, WhatHooksHaveToldATranscriptDoesNotTellAgain) {
  int keys = 0;
  // Every call uses a fresh key, so a replay here can come only from is_known and not from the
  // key. started_at matters for the first event of a session alone: later ones find the stored
  // start, which is 100 seconds for the first session.
  const auto tell = [&](HookEvent kind, std::string body, Micros at, bool is_from_transcript) {
    sessions::Event told = event(kind, "title");
    told.key = "k" + std::to_string(++keys);
    told.observation.body = std::move(body);
    told.observation.created_at = told.session.started_at = at * micros_per_second;
    if (is_from_transcript) told.observation.provenance = {std::string(observations::from_transcript), "message"};
    return admit(told);
  };
  using enum HookEvent;
  const std::string call = "tool_family: file\ntool_call_id: call_1";
  EXPECT_EQ(tell(session_start, "", 100, false), Admission::stored);
  EXPECT_EQ(tell(user_prompt, "go on", 101, false), Admission::stored);
  EXPECT_EQ(tell(pre_tool_use, call + "\n---\nls", 102, false), Admission::stored);

  // A start from a transcript is known whatever its time is, as the session has begun already.
  EXPECT_EQ(tell(session_start, "", 50, true), Admission::replayed);
  // The hook told this at 101 and the transcript has it at 100. Times that close make it one
  // prompt, whereas 200 is too far off.
  EXPECT_EQ(tell(user_prompt, "go on", 100, true), Admission::replayed);
  EXPECT_EQ(tell(user_prompt, "go on", 200, true), Admission::stored) << "said again, and missed by the hook";
  // One second after the line before, yet stored: two lines of a transcript are not taken for one
  // another as a hook's and a transcript's are.
  EXPECT_EQ(tell(user_prompt, "go on", 201, true), Admission::stored) << "and again";
  // The text below `---` differs, but the tool_call_id above it is the same, and that settles it.
  EXPECT_EQ(tell(pre_tool_use, call + "\n---\n[REDACTED]", 101, true), Admission::replayed);
  // This makes the id call_10, which begins like call_1 but is another call.
  EXPECT_EQ(tell(pre_tool_use, call + "0", 101, true), Admission::stored);
  // The id was told before, but for pre_tool_use. The kind has to match as well.
  EXPECT_EQ(tell(post_tool_use, call, 103, true), Admission::stored);
  EXPECT_EQ(tell(post_tool_use, call, 104, false), Admission::replayed) << "its hook's event had to wait";

  session = Uuid::generate();  // a copy of the other one
  // The copy begins at 110, so what its transcript has from 101 and 102 is older than the session.
  // Such events are also looked for in other sessions, and those that are found there are not
  // stored again.
  EXPECT_EQ(tell(session_start, "", 110, false), Admission::stored);
  EXPECT_EQ(tell(user_prompt, "go on", 101, true), Admission::replayed);
  EXPECT_EQ(tell(pre_tool_use, call + "\n---\nls", 102, true), Admission::replayed);
  // Older than the session too, but no session has told it, so it is not a copy.
  EXPECT_EQ(tell(user_prompt, "go away", 101, true), Admission::stored) << "from before the memory came";
}

TEST_F(SessionEventsTest, ASessionCanMoveAndBeNamed) {
  const auto name = [&] {
    return db.value<std::optional<std::string>>("SELECT display_name FROM sessions");
  };
  sessions::Event named = event(HookEvent::user_prompt);
  named.name = {"first", 10};
  admit(named);
  // 9 is before the 10 that is stored, so the event gets in but its name is not taken.
  named.name = {"older", 9};
  admit(named);
  EXPECT_EQ(name(), "first");

  sessions::Event moving = in(web, "/srv/web", event(HookEvent::notification));
  // The session works in /srv/api, not here, so this move is not its own. The event is stored in
  // web and the session stays.
  moving.moved_from = "/srv/other";
  admit(moving);
  EXPECT_EQ(sessions::find(db, session)->scope, api);
  moving.moved_from = "/srv/api";
  admit(moving);
  EXPECT_EQ(sessions::find(db, session)->scope, web);
  EXPECT_EQ(name(), std::nullopt) << "a name stays in its project";
}

// --- Ends ----------------------------------------------------------------------------------------

TEST_F(SessionEventsTest, ASessionWithoutWorkGivesItsHandoffBack) {
  admit(event(HookEvent::session_start));
  EXPECT_FALSE(sessions::has_work(db, session));
  Uuid last;
  // Two handoffs accepted by the same session, at 1 and at 2. After the loop `last` is the later
  // one.
  for (const int accepted_at : {1, 2}) {
    last = Uuid::generate();
    db.run(
        "INSERT INTO handoffs (id, workspace_id, project_id, from_agent, summary, state, created_at,"
        " accepted_at, accepted_by_session) VALUES (?1, ?2, ?3, 'codex', '', 'accepted', 0, ?4, ?5)",
        last, api.workspace, api.project, accepted_at, session);
  }
  EXPECT_EQ(sessions::end_without_work(db, session, 7), last);
  EXPECT_EQ(sessions::find(db, session)->ended_at, 7);
  // Only the handoff accepted last is open again; the one from 1 stays accepted.
  EXPECT_THAT(db.all<std::string>("SELECT state FROM handoffs ORDER BY rowid"),
              ElementsAre("accepted", "open"));
}

TEST_F(SessionEventsTest, ASessionThatWasGivenUpIsReviewedOnceItHasEnded) {
  admit(event(HookEvent::user_prompt));
  // Adds a claim with this error, ends the session and counts the claims that are left.
  const auto claims_after_end = [&](std::string_view error) {
    db.run(
        "INSERT INTO auto_improve_scheduler_claims"
        " (workspace_id, project_id, session_id, claimed_at, last_error) VALUES (?1, ?2, ?3, 0, ?4)",
        api.workspace, api.project, session, error);
    sessions::end(db, session, {}, now);
    return db.value<int>("SELECT COUNT(*) FROM auto_improve_scheduler_claims");
  };
  EXPECT_EQ(
      claims_after_end("parked by the abandoned-session sweep; no scheduled review was run"), 0);
  // The row from the first call is gone by now, so the 1 is the new row, which the end leaves
  // alone because its error is another one.
  EXPECT_EQ(claims_after_end("the model was not reached"), 1);
}

TEST_F(SessionEventsTest, EachEndIsQueuedOnce) {
  const auto states = [&] {
    return db.all<std::string>(
        "SELECT generation || ' ' || state FROM session_consolidation_jobs ORDER BY generation");
  };
  admit(event(HookEvent::user_prompt));
  consolidation_queue::add(db, session, now);
  EXPECT_THAT(states(), ElementsAre()) << "it is still open";
  for (int ends = 0; ends < 2; ++ends) {
    sessions::end(db, session, {}, now);
    consolidation_queue::add(db, session, now);
  }
  // The second end found nothing done since the first, so there is still one job. Jobs are
  // numbered by the observations of the session: one prompt gives 1, and the second prompt below
  // gives 2 and replaces the job that still waited.
  EXPECT_THAT(states(), ElementsAre("1 pending"));
  admit(event(HookEvent::user_prompt));
  sessions::end(db, session, {}, now);
  consolidation_queue::add(db, session, now);
  EXPECT_THAT(states(), ElementsAre("1 superseded", "2 pending"));
}

// --- Usage ---------------------------------------------------------------------------------------

TEST_F(SessionEventsTest, ReportedTokensOnlyGrow) {
  admit(event(HookEvent::user_prompt));
  const auto total = [&] {
    return db.value<std::string>(
        "SELECT input_tokens || ' ' || output_tokens || ' ' || model FROM session_usage");
  };
  using usage::ToolRelation;
  const auto call = [](std::string id, std::uint64_t input, std::optional<std::string> model,
                       std::optional<bool> is_error) {
    return usage::Call{.id = std::move(id),
                       .tokens = {.input = input, .output = 1},
                       .model = std::move(model),
                       .tools = {{"t1", "Bash", ToolRelation::requested, is_error}}};
  };
  usage::add_calls(db, session, {call("a", 10, "m1", {}), call("b", 5, "m2", false)}, now);
  // 10 + 5 tokens in and 1 + 1 out.
  EXPECT_EQ(total(), "15 2 m1");
  usage::add_calls(db, session, {call("a", 8, {}, true)}, now);
  usage::add_calls(db, session, {call("a", 20, {}, {})}, now);
  // For call `a` the 8 is below the stored 10 and changes nothing, then 20 replaces it: 20 + 5 =
  // 25. A call without a model leaves m1 in place.
  EXPECT_EQ(total(), "25 2 m1");
  // `a` was an error in its second report, and the third, which does not say, leaves that as it
  // is. `b` stays at false.
  EXPECT_THAT(db.all<int>("SELECT is_error FROM token_call_tools ORDER BY call_id"),
              ElementsAre(1, 0));
  usage::set_total(db, session, {.input = 1, .output = 9}, "m3", now);
  // Input and output grow separately: 1 is below 25 and is ignored, 9 is above 2 and is taken.
  EXPECT_EQ(total(), "25 9 m3");
}

}  // namespace
}  // namespace orvane
