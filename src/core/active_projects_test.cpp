/*
 * Pins down which project ActiveProjects reports for a caller and how certain that answer is. The
 * tests feed it through works_in, seed or had_begun, then ask of() and compare the scope, its
 * source and the may_be_anothers flag. Callers reveal a user and a session, only one of them, or
 * neither; the less is known, the further the expected answer falls back, from the session to the
 * shared slot, the startup seed and the fallback. Tests that depend on time pass offsets from one
 * starting point instead of waiting.
 */
#include "core/active_projects.h"

#include <gtest/gtest.h>

#include "core/agent_kind.h"

namespace orvane {
namespace {

using namespace std::chrono_literals;

struct ActiveProjectsTest : testing::Test {
  const Scope fallback{Uuid::generate(), Uuid::generate()};
  const Scope api{Uuid::generate(), Uuid::generate()};
  // Shares its workspace with api, so the two differ in the project alone; fallback has neither in
  // common with them.
  const Scope web{api.workspace, Uuid::generate()};
  ActiveProjects::Clock::time_point start = ActiveProjects::Clock::now();

  static void expect(const ActiveProject& active, const Scope& scope, ScopeSource source,
                     bool may_be_anothers) {
    EXPECT_EQ(active.scope, scope);
    EXPECT_EQ(record::name(active.source), record::name(source));
    EXPECT_EQ(active.may_be_anothers, may_be_anothers);
  }
};

TEST_F(ActiveProjectsTest, AgentsAtWorkAtOnceEachHaveTheirOwnProject) {
  for (const auto mode : {ActiveProjectMode::per_actor, ActiveProjectMode::per_session}) {
    ActiveProjects projects({.mode = mode}, fallback);
    projects.works_in({"user:anna", "1"}, api, false);
    projects.works_in({"user:anna", "2"}, web, true);
    expect(projects.of({"user:anna", "1"}), api, ScopeSource::session, false);
    // One user works in two projects here, yet each session gets its own without doubt.
    expect(projects.of({"user:anna", "2"}), web, ScopeSource::session, false);
    EXPECT_TRUE(projects.of({"user:anna", "2"}).searches_everywhere);
    // Session 3 has reported nothing while others have, so the fallback is marked as possibly
    // wrong.
    expect(projects.of({"user:anna", "3"}), fallback, ScopeSource::fallback_after_mismatch, true);
  }
}

TEST_F(ActiveProjectsTest, WhoDoesNotSayWhichAgentItIsWritesOnlyWhereThereIsNoDoubt) {
  ActiveProjects projects({}, fallback);
  const CallerKey anna{"user:anna", ""}, nobody;
  projects.works_in({"user:anna", "1"}, api, false);
  // Anna has a single session so far, so leaving out its id still leads to it.
  expect(projects.of(anna), api, ScopeSource::session, false);
  expect(projects.of(nobody), api, ScopeSource::shared_slot, false);

  projects.works_in({"user:ben", "2"}, web, false);
  expect(projects.of(anna), api, ScopeSource::session, false);
  // The shared slot holds the latest project, web, but Anna's session is still in api, so the
  // answer is a guess for a caller without a name.
  expect(projects.of(nobody), web, ScopeSource::shared_slot, true);

  projects.works_in({"user:anna", "3"}, web, false);
  // Anna now has one session in api and one in web. The newer one is given, as a guess, until
  // session 1 ends.
  expect(projects.of(anna), web, ScopeSource::session, true);
  projects.has_ended({"user:anna", "1"});
  expect(projects.of(anna), web, ScopeSource::session, false);
  // Two sessions remain, but both are in web, so there is nothing left to doubt.
  expect(projects.of(nobody), web, ScopeSource::shared_slot, false);
}

TEST_F(ActiveProjectsTest, AGuessThatTheCallerMayNotReadIsPassedOver) {
  ActiveProjects projects({}, fallback);
  const auto may_read = [&](const Scope& scope) { return scope != api; };
  projects.seed(api);
  // The only guess is the seed api, which may_read refuses, so the fallback is left.
  EXPECT_EQ(projects.of({"user:ben", ""}, start, may_read).scope, fallback);
  projects.seed(web);
  projects.works_in({}, api, false);
  EXPECT_EQ(projects.of({}).scope, api);
  // The slot holds api and is skipped; the older seed web comes next.
  expect(projects.of({}, start, may_read), web, ScopeSource::startup_seed, true);
}

TEST_F(ActiveProjectsTest, WithoutEventsTheLastKnownProjectServesReadersOnly) {
  ActiveProjects projects({}, fallback);
  // No session is known at all, so this is the plain fallback without doubt, unlike the mismatch
  // that arises once others have reported.
  expect(projects.of({"", "1"}), fallback, ScopeSource::fallback, false);
  projects.seed(api);
  expect(projects.of({"", "1"}), api, ScopeSource::startup_seed, true);
}

TEST_F(ActiveProjectsTest, OnePointerForEverybodyIsTheOperatorsChoice) {
  ActiveProjects projects({.mode = ActiveProjectMode::single}, fallback);
  projects.works_in({"user:anna", "1"}, api, false);
  projects.works_in({"user:ben", "2"}, web, false);
  // The last works_in wins for everybody: Anna gets Ben's project, and it is not flagged as a
  // guess.
  expect(projects.of({"user:anna", "1"}), web, ScopeSource::shared_slot, false);
}

TEST_F(ActiveProjectsTest, APauseSendsNobodyIntoAnotherProject) {
  ActiveProjects projects({}, fallback);
  projects.works_in({"", "1"}, api, false, start);
  projects.works_in({"", "2"}, web, false, start + 72h);
  const auto expect_at = [&](auto time, const CallerKey& caller, const Scope& scope, bool is_guess) {
    const ActiveProject active = projects.of(caller, start + time);
    EXPECT_EQ(active.scope, scope);
    EXPECT_EQ(active.may_be_anothers, is_guess);
  };
  // Three days of silence do not cost session 1 its own project.
  expect_at(72h, {"", "1"}, api, false);
  expect_at(72h, {}, web, false);  // whoever crashed stands in nobody's way
  // The old pointer still answers for its session but no longer makes the project count as active.
  EXPECT_FALSE(projects.is_active(api.project, start + 72h));
  projects.works_in({"", "3"}, api, false, start + 72h);
  // Sessions 2 and 3 were both seen at 72h, in different projects, so the anonymous caller is in
  // doubt again.
  expect_at(72h, {}, api, true);
}

TEST_F(ActiveProjectsTest, ARestartSendsNobodyIntoAnotherProject) {
  ActiveProjects projects({}, fallback);
  projects.had_begun(session_uuid_from_native("1"), "", api);
  projects.works_in({"user:anna", "2"}, web, false);
  expect(projects.of({"", "1"}), api, ScopeSource::session, false);
  // The session restored by had_begun counts as an agent at work in api, which makes web
  // uncertain.
  expect(projects.of({}), web, ScopeSource::shared_slot, true);
  projects.works_in({"user:anna", "1"}, api, false);
  projects.has_ended({"user:anna", "1"});
  // Ending the session does not turn the slot back: it keeps api, the last project reported, while
  // session 2 is still in web.
  expect(projects.of({}), api, ScopeSource::shared_slot, true);
}

TEST_F(ActiveProjectsTest, SurplusAgentsAreForgottenButNotTheirNumber) {
  ActiveProjects projects({.mode = ActiveProjectMode::per_session, .max_entries = 2}, fallback);
  // Each session is one second younger than the one before, so session 1 is the oldest when the
  // third exceeds max_entries.
  for (const char* session : {"1", "2", "3"})
    projects.works_in({"", session}, api, false, start += 1s);
  EXPECT_EQ(projects.of({"", "1"}).source, ScopeSource::fallback_after_mismatch);
  EXPECT_EQ(projects.of({"", "2"}).source, ScopeSource::session);
  // Both sessions that are left agree on api, yet the answer stays a guess because one was
  // dropped.
  expect(projects.of({}), api, ScopeSource::shared_slot, true);
}

TEST_F(ActiveProjectsTest, PointersFollowTheirProjects) {
  ActiveProjects projects({}, fallback);
  projects.works_in({"", "1"}, api, false);
  const Uuid elsewhere = Uuid::generate();
  projects.move_project(api.project, elsewhere);
  // A move changes the workspace and keeps the project's id, for the session's pointer and the
  // shared slot alike.
  EXPECT_EQ(projects.of({"", "1"}).scope, (Scope{elsewhere, api.project}));
  EXPECT_EQ(projects.of({}).scope, (Scope{elsewhere, api.project}));
  EXPECT_TRUE(projects.is_active(api.project));
  projects.forget_project(api.project);
  EXPECT_FALSE(projects.is_active(api.project));
  EXPECT_EQ(projects.of({}).source, ScopeSource::fallback);

  // Uses the original workspace again, so that forget_workspace has a pointer to remove.
  projects.works_in({"", "1"}, api, false);
  projects.forget_workspace(api.workspace);
  EXPECT_EQ(projects.of({}).source, ScopeSource::fallback);
}

TEST_F(ActiveProjectsTest, WhenTheDefaultProjectGoesThereIsAnother) {
  ActiveProjects projects({}, fallback, [&] { return web; });
  projects.forget_project(api.project);
  // Forgetting some other project leaves the default alone; only the loss of the default itself
  // brings in the callback's web.
  EXPECT_EQ(projects.of({}).scope, fallback);
  projects.forget_project(fallback.project);
  EXPECT_EQ(projects.of({}).scope, web);
  projects.move_project(web.project, Uuid::generate());
  EXPECT_EQ(projects.of({}).scope, web);
}

}  // namespace
}  // namespace orvane
