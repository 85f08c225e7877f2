/*
 * Checks how a session's observations are read back and summed up, and which sessions count as
 * silent. The fixture supplies one project with one session, and add writes an observation at a
 * given time. Times are small numbers, so the expected order and the times in the summaries can be
 * read off the calls.
 */
#include "store/observations.h"

#include <gmock/gmock.h>

#include "store/sessions.h"
#include "store/test_database.h"

namespace orvane {
namespace {

using observations::Order;
using testing::ElementsAre;

struct ObservationsTest : DatabaseTest {
  const Scope api = add_project("default", {.name = "api"});
  const Uuid session = add_session(api);

  void add(HookEvent kind, std::string title, Micros at, std::string body = "") {
    observations::insert(db,
                         {.session = session,
                          .scope = api,
                          .kind = kind,
                          .title = std::move(title),
                          .body = std::move(body)},
                         at);
  }
};

TEST_F(ObservationsTest, ASessionIsReadFromEitherEnd) {
  // Added out of order on purpose: the times decide, not the order of insertion. \"late\" and
  // \"last\" share time 3, and there the one added first counts as the older.
  add(HookEvent::user_prompt, "late", 3);
  add(HookEvent::user_prompt, "first", 1);
  add(HookEvent::stop, "stop", 2);
  add(HookEvent::user_prompt, "last", 3);
  const auto titles = [&](std::optional<HookEvent> kind, Order order, std::size_t most = 9) {
    std::vector<std::string> found;
    observations::for_each(db, {session, api}, kind, order, [&](const auto& observation) {
      found.push_back(observation.title);
      // Returning false ends the reading, so a limit of 2 stops after the second title although a
      // third prompt matches.
      return found.size() < most;
    });
    return found;
  };
  EXPECT_THAT(titles({}, Order::oldest_first), ElementsAre("first", "stop", "late", "last"));
  EXPECT_THAT(titles(HookEvent::user_prompt, Order::newest_first, 2), ElementsAre("last", "late"));
}

TEST_F(ObservationsTest, TheSummaryTellsWhatHappenedAndWhen) {
  const auto summary = [&] { return observations::summary(db, {session, api}); };
  EXPECT_EQ(summary().count, 0u);
  EXPECT_FALSE(summary().has_work || summary().trust || summary().started_at);

  // Starting and stopping are not work. A stop with a body is an answer, so answered_at stays at 2
  // while the empty stop at 3 moves only stopped_at.
  add(HookEvent::session_start, "", 1);
  add(HookEvent::stop, "", 2, "answer");
  add(HookEvent::stop, "", 3);
  EXPECT_FALSE(summary().has_work);
  EXPECT_EQ(summary().trust, TrustClass::model_generated);
  EXPECT_EQ(summary().answered_at, 2);
  EXPECT_EQ(summary().stopped_at, 3);

  // The outcome is read from the lines before `---`. The calls at 4 and 5 failed, with and without
  // text after that line; the one at 6 succeeded and merely quotes a failure in its output. Hence
  // two failures, the last at 5, while the last call is at 6. Tool output among the observations
  // also changes the trust of the whole.
  const std::string failed = "tool_family: file\noutcome: error";
  add(HookEvent::post_tool_use, "", 4, failed);
  add(HookEvent::post_tool_use, "", 5, failed + "\n---\ntext");
  add(HookEvent::post_tool_use, "", 6, "tool_family: file\noutcome: success\n---\n" + failed);
  EXPECT_EQ(summary().failed_calls, 2u);
  EXPECT_EQ(summary().failed_at, 5);
  EXPECT_EQ(summary().called_at, 6);
  EXPECT_EQ(summary().trust, TrustClass::tool_result);
}

TEST_F(ObservationsTest, SilentSessionsAreThoseThatAreOpenAndDoNothing) {
  // Three sessions: one ended, one open without observations, and the fixture's own, whose last
  // observation is at 5. The bound is exclusive: at 5 the fixture's session is not yet silent, at
  // 6 it is. The ended one never appears.
  const Uuid ended = add_session(api), newer = add_session(api);
  sessions::end(db, ended, {}, 1);
  add(HookEvent::stop, "", 5);
  const auto found = [&](Micros before) {
    std::vector<Uuid> ids;
    for (const auto& silent : sessions::silent(db, before, 0)) ids.push_back(silent.session.id);
    return ids;
  };
  EXPECT_THAT(found(5), ElementsAre(newer));
  EXPECT_THAT(found(6), ElementsAre(newer, session));
}

}  // namespace
}  // namespace orvane
