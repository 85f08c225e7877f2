/*
 * Checks against a test database what the session listing tells of a project: which sessions a
 * viewer sees there, in what order and state, and how they count by agent. The fixture makes two
 * projects and a viewer, user:anna; its helpers open sessions in api and place events in either
 * project at chosen microseconds. The tests then compare lists, entries and counts with these few
 * known times.
 */
#include "store/sessions/listing.h"

#include <fmt/format.h>
#include <gmock/gmock.h>

#include "store/sessions/observations.h"
#include "store/sessions/sessions.h"
#include "store/sessions/usage.h"
#include "store/test_database.h"

namespace orvane {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct SessionListingTest : DatabaseTest {
  const Scope api = add_project("default", {.name = "api"});
  const Scope web = add_project("default", {.name = "web"});
  const OwnerVisibility anna{.owner = "user:anna"};

  // Sessions start at time 0, as the JSON in the last test shows, so a test that depends on their
  // order sets started_at itself. One without an owner is visible to anna too.
  Uuid begin(std::optional<std::string> owner = {}) {
    const Uuid id = Uuid::generate();
    sessions::begin(
        db, {.id = id, .scope = api, .agent = AgentKind::codex, .owner = std::move(owner)});
    return id;
  }
  void add(const Uuid& session, HookEvent kind, Micros at, std::optional<Scope> where = {}) {
    observations::insert(db, {.session = session, .scope = where.value_or(api), .kind = kind}, at);
  }
};

TEST_F(SessionListingTest, ASessionIsListedWhereItBeganAndWhereverItWorked) {
  const Uuid older = begin(), newer = begin("user:anna"), hidden = begin("user:ben");
  db.run("UPDATE sessions SET started_at = 1000000 WHERE id = ?1", newer);
  add(older, HookEvent::user_prompt, 10);
  add(older, HookEvent::user_prompt, 11, web);
  add(older, HookEvent::stop, 12, web);
  // The end at 10 is not before the only event in api, but it is before those at 11 and 12 in web.
  // So the same session is ended in one project and open in the other.
  sessions::end(db, older, {}, 10);
  const auto listed = [&](const Scope& project, const sessions::Filter& filter = {}) {
    std::vector<std::string> ids;
    for (const auto& entry : sessions::list(db, project, anna, filter, 9))
      ids.push_back(entry.session_id);
    return ids;
  };
  EXPECT_THAT(listed(api), ElementsAre(newer.text(), older.text()));
  EXPECT_THAT(listed(api, {.state = sessions::State::open}), ElementsAre(newer.text()));
  EXPECT_THAT(listed(api, {.state = sessions::State::ended}), ElementsAre(older.text()));
  EXPECT_THAT(listed(api, {.agent = AgentKind::cursor}), IsEmpty());
  EXPECT_THAT(listed(web, {.state = sessions::State::open}), ElementsAre(older.text())) << "it went on there";
  EXPECT_THAT(listed(web, {.state = sessions::State::ended}), IsEmpty());

  EXPECT_EQ(sessions::entry(db, api, anna, older)->ended_at, "1970-01-01T00:00:00.000010Z");
  const auto elsewhere = sessions::entry(db, web, anna, older);
  EXPECT_EQ(elsewhere->observation_count, 2u);
  EXPECT_FALSE(elsewhere->ended_at) << "it went on there";
  EXPECT_FALSE(sessions::entry(db, web, anna, newer));
  EXPECT_FALSE(sessions::entry(db, api, anna, hidden));

  // Two of the three events of older are in web, which outweighs where it began. Without events,
  // newer falls back to api.
  EXPECT_EQ(sessions::main_project(db, older), web);
  EXPECT_EQ(sessions::main_project(db, newer), api);
  // This end at 99 is later than that of older at 10, but anna may not see the session.
  sessions::end(db, hidden, {}, 99);
  EXPECT_EQ(sessions::latest_ended(db, api, anna), older);
}

TEST_F(SessionListingTest, CountsTellOfSessionsThatSeveralProgramsReported) {
  const auto report = [&](const Uuid& session, std::optional<std::string> extension) {
    observations::NewObservation event{.session = session, .scope = api, .kind = HookEvent::other};
    if (extension) event.provenance = {*extension, "done"};
    observations::insert(db, event, 1);
  };
  const Uuid by_hooks = begin(), by_extension = begin(), by_both = begin(), by_two = begin();
  report(by_hooks, {});
  for (const Uuid& session : {by_extension, by_both, by_two}) report(session, "acme");
  report(by_extension, "acme");
  report(by_both, {});
  report(by_two, "other");
  const auto counts = sessions::count_by_agent(db, api);
  ASSERT_EQ(counts.size(), 1);
  EXPECT_EQ(counts[0].sessions, 4);
  // Mixed are by_both, with hooks and acme, and by_two, with acme and other. Two reports from acme
  // alone still make one source.
  EXPECT_EQ(counts[0].mixed_capture_sessions, 2);
}

TEST_F(SessionListingTest, AnEntryTellsOfTheLatestConsolidationAndOfTokens) {
  const Uuid session = begin();
  // An empty display_name is absent from the text, while the other empty fields are written as
  // null.
  EXPECT_EQ(json::write(record::to_json(*sessions::entry(db, api, anna, session))),
            fmt::format(R"({{"session_id":"{}","cwd":null,"agent_kind":"codex",)"
                        R"("started_at":"1970-01-01T00:00:00Z","ended_at":null,)"
                        R"("observation_count":0,"actor_user":null,"consolidation":null,)"
                        R"("usage":null}})",
                        session.text()));
  // The generation is also stored as attempts, so the 2 expected below can only come from the
  // later job.
  for (const int generation : {1, 2}) {
    db.run(
        "INSERT INTO session_consolidation_jobs (session_id, workspace_id, project_id, generation,"
        " state, requested_at, next_attempt_at, attempts) VALUES (?1, ?2, ?3, ?4, 'failed', 0, 0,"
        " ?4)",
        session, api.workspace, api.project, generation);
  }
  usage::set_total(db, session, {.input = 5}, "m1", 0);
  const auto entry = sessions::entry(db, api, anna, session);
  EXPECT_EQ(entry->consolidation->attempts, 2u);
  EXPECT_EQ(entry->usage->input_tokens, 5u);
}

}  // namespace
}  // namespace orvane
