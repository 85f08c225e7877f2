/*
 * Plays whole rounds with a model that gives scripted answers, and judges them by how often it was
 * asked and by the failure record left in the store. Each call of run builds a new model, Improver
 * and ReviewSchedule over the same store, so only what was written there carries over, as after a
 * restart of the server.
 */
#include "knowledge/reviews/schedule.h"

#include <gmock/gmock.h>

#include "llm/test_model.h"
#include "wiki/test_wiki.h"

namespace orvane::knowledge {
namespace {

struct ReviewScheduleTest : testing::Test {
  TestWiki memory;
  Config config;
  const Uuid session = Uuid::generate();

  ReviewScheduleTest() {
    // The session has no observations. With the minimum at 0 it still reaches the model, since 0
    // is not below 0.
    config.auto_improve.min_observations = 0;
    config.auto_improve.min_session_duration_secs = 0;
    config.auto_improve.scheduler.min_session_age_secs = 0;
    memory.store.write("add_session", [&](db::Connection& db) {
      review_claims::begin(db, 1);
      review_claims::note_round(db, now_micros());
      sessions::begin(db, {.id = session, .scope = memory.project, .agent = AgentKind::codex});
      sessions::end(db, session, {}, now_micros());
    });
  }
  bool waits_ = false;  // until the next attempt
  // Returns how often the model was asked.
  std::size_t run(std::vector<llm::TestModel::Answer> answers, int rounds) {
    const auto model = std::make_shared<llm::TestModel>(std::move(answers));
    const llm::Chains models({.primary = model});
    Improver improver(memory.wiki, config, models);
    ReviewSchedule schedule(memory.store, improver, config.auto_improve);
    for (int round = 0; round < rounds; ++round) {
      schedule.run({});
      // Pauses last minutes. Moving the next attempt back to the time of the failure lets the
      // following round try again. Rows without a next attempt were given up and must stay so, or
      // the limit on attempts would not show.
      if (!waits_)
        memory.store.write("hurry", [](db::Connection& db) {
          db.run(
              "UPDATE model_work SET next_attempt_at = failed_at WHERE next_attempt_at IS NOT NULL");
        });
    }
    return model->requests().size();
  }
};

TEST_F(ReviewScheduleTest, ASessionIsReviewedOnce) {
  EXPECT_EQ(run({json::Value{{"summary", "nothing"}}}, 3), 1u);
}

TEST_F(ReviewScheduleTest, AModelThatIsAwayCostsNobodyTheirTurn) {
  const LlmError away(LlmError::Kind::http, "no connection",
                      {.failure_class = FailureClass::transient});
  const LlmError empty(LlmError::Kind::provider, "no credit",
                       {.failure_class = FailureClass::quota_exhausted, .status = 429});
  // Five rounds fail, more than the three attempts a counted failure gets in
  // WhatFailsIsTriedThreeTimes. The last run still reviews the session, so none of them used up
  // its turn.
  run({empty}, 4);
  run({away}, 1);
  EXPECT_EQ(run({json::Value{{"summary", "nothing"}}}, 1), 1u);
}

TEST_F(ReviewScheduleTest, WhatFailsIsTriedThreeTimes) {
  // The third failure clears the next attempt, so rounds four and five ask nothing.
  EXPECT_EQ(run({LlmError(LlmError::Kind::serde, "no JSON")}, 5), 3u);
}

TEST_F(ReviewScheduleTest, OneThatFailsHoldsUpNoOther) {
  const Uuid other = Uuid::generate();
  memory.store.write("add_session", [&](db::Connection& db) {
    sessions::begin(db, {.id = other, .scope = memory.project, .agent = AgentKind::codex});
    sessions::end(db, other, {}, now_micros());
  });
  const auto failure = [&] {
    return memory.store.read([&](db::Connection& db) {
      return model_work::find(db, {ModelPass::review, session, memory.project});
    });
  };
  const json::Value nothing{{"summary", "nothing"}};
  // A filter in front of the model dislikes this one text.
  const LlmError forbidden(LlmError::Kind::provider, "no", {.status = 403});
  // The first refusal costs nothing, as no answer shows yet that others fare better. The other
  // session is answered next, so the second refusal counts: attempts is 1, not 2.
  EXPECT_EQ(run({forbidden, nothing, forbidden}, 3), 3u);
  EXPECT_EQ(failure()->attempts, 1);

  const LlmError late(LlmError::Kind::http, "timed out",
                      {.failure_class = FailureClass::transient, .is_sent = true, .is_late = true});
  // This is the second failure that counts, one short of the usual three, and yet the session is
  // given up.
  waits_ = true;
  EXPECT_EQ(run({late}, 3), 1u) << "it waits a while";
  EXPECT_FALSE(failure()->next_attempt_at) << "a second time would be too late again";
  EXPECT_THAT(failure()->error, testing::HasSubstr("raise llm_timeout_secs"));
}

TEST_F(ReviewScheduleTest, SettingsTurnItOff) {
  AutoImproveSettings settings;
  EXPECT_TRUE(ReviewSchedule::interval(settings));
  settings.scheduler.interval_secs = 0;
  EXPECT_FALSE(ReviewSchedule::interval(settings));
  // The interval is still 0 here, but on_session_end is asked before it.
  settings.on_session_end = true;
  EXPECT_TRUE(ReviewSchedule::interval(settings));
}

}  // namespace
}  // namespace orvane::knowledge
