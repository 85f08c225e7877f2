/*
 * Checks how a session's observations come back from the database: in what order, what a withdrawn
 * turn leaves behind, and which sessions count as silent. The fixture gives every test a project
 * and an open session, and add() writes into that session at a time given by hand.
 */
#include "store/sessions/observations.h"

#include <gmock/gmock.h>

#include "store/sessions/sessions.h"
#include "store/test_database.h"

namespace orvane {
namespace {

using testing::ElementsAre;

struct ObservationsTest : DatabaseTest {
  const Scope api = add_project("default", {.name = "api"});
  const Uuid session = add_session(api);

  void add(HookEvent kind, std::string title, Micros at) {
    observations::insert(
        db, {.session = session, .scope = api, .kind = kind, .title = std::move(title)}, at);
  }
};

TEST_F(ObservationsTest, ASessionIsReadFromItsBeginning) {
  add(HookEvent::user_prompt, "late", 3);
  add(HookEvent::user_prompt, "first", 1);
  add(HookEvent::stop, "stop", 2);
  add(HookEvent::user_prompt, "last", 3);
  std::vector<std::string> titles;
  observations::for_each(db, {session, api},
                         [&](const auto& observation) { titles.push_back(observation.title); });
  // Time decides, here 1, 2, 3, 3; of the two at 3 the one inserted first comes first.
  EXPECT_THAT(titles, ElementsAre("first", "stop", "late", "last"));
}

TEST_F(ObservationsTest, WhatIsTakenBackCountsForNothing) {
  constexpr Micros second = micros_per_second;
  add(HookEvent::user_prompt, "Paint it blue", 10 * second);
  add(HookEvent::pre_tool_use, "tool file: Edit", 11 * second);
  add(HookEvent::stop, "stop", 12 * second);
  add(HookEvent::user_prompt, "No, green", 13 * second);
  // Run twice, since a repeat must take back nothing more.
  for (int times = 0; times < 2; ++times) observations::take_back(db, session, 10 * second + 1);
  std::vector<std::string> said;
  observations::for_each(db, {session, api}, [&](const auto& each) {
    if (each.kind == HookEvent::user_prompt || each.kind == HookEvent::stop) said.push_back(each.title);
  });
  EXPECT_THAT(said, ElementsAre("No, green"));
  // All four rows are still counted: taking back hides a prompt and its answer, but deletes
  // nothing.
  EXPECT_EQ(observations::count(db, {session, api}), 4);
}

TEST_F(ObservationsTest, SilentSessionsAreThoseThatAreOpenAndDoNothing) {
  const Uuid ended = add_session(api), newer = add_session(api);
  sessions::end(db, ended, {}, 1);
  add(HookEvent::stop, "", 5);
  const auto found = [&](Micros before) {
    std::vector<Uuid> ids;
    for (const auto& silent : sessions::silent(db, before, 0)) ids.push_back(silent.session.id);
    return ids;
  };
  // The bound itself is left out: the session's last observation is at 5, so it is silent before 6
  // and not before 5.
  EXPECT_THAT(found(5), ElementsAre(newer));
  EXPECT_THAT(found(6), ElementsAre(newer, session));
}

}  // namespace
}  // namespace orvane
