/*
 * Takes jobs through the queue on a test database: a session is marked as ended, added, claimed,
 * and then completed, failed or released. Times are small numbers passed to the calls, so a test
 * can stand just before or on the moment when a job is due. A Job loses its say once it was
 * settled or taken over.
 */
#include "store/sessions/consolidation_queue.h"

#include "store/sessions/sessions.h"
#include "store/test_database.h"

namespace orvane::consolidation_queue {
namespace {

struct ConsolidationQueueTest : DatabaseTest {
  Uuid queued(const Scope& scope, Micros at) {
    const Uuid session = add_session(scope);
    // Ended by hand, as add passes over a session that is still open.
    db.run("UPDATE sessions SET ended_at = 1, ended_observation_count = 1 WHERE id = ?1", session);
    add(db, session, at);
    return session;
  }
  const Scope api = add_project("default", {.name = "api"});
};

TEST_F(ConsolidationQueueTest, ProjectsTakeTurns) {
  const Scope web = add_project("default", {.name = "web"});
  const Uuid first = queued(api, 1), second = queued(api, 2), other = queued(web, 3);
  EXPECT_FALSE(claim(db, 0, 0));
  // api has the two oldest jobs, yet web's comes between them.
  for (const Uuid& expected : {first, other, second}) {
    const auto job = claim(db, 10, 0);
    EXPECT_EQ(job->session, expected);
    EXPECT_TRUE(complete(db, *job, 11));
    EXPECT_FALSE(complete(db, *job, 11));
  }
  EXPECT_EQ(report(db).completed, 3u);
}

TEST_F(ConsolidationQueueTest, WhatWasOverLongBeforeWaitsForTheOthers) {
  const Micros today = 100 * micros_per_day;
  const auto ended = [&](int days_ago) {
    const Uuid session = queued(api, today);
    // All four are queued at `today`, so the time of queueing cannot explain the order below.
    db.run("UPDATE sessions SET ended_at = ?2 WHERE id = ?1", session, today - days_ago * micros_per_day);
    return session;
  };
  const Uuid oldest = ended(30), old = ended(3), first = ended(0), second = ended(0);
  for (const Uuid& expected : {first, second, old, oldest}) {
    const auto job = claim(db, today, 0);
    EXPECT_EQ(job->session, expected);
    complete(db, *job, today);
  }
}

TEST_F(ConsolidationQueueTest, WhatFailsIsTriedAgain) {
  const Uuid session = queued(api, 1);
  Job job = *claim(db, 2, 0);
  EXPECT_TRUE(fail(db, job, "down", 100, 3));
  EXPECT_FALSE(claim(db, 99, 0));
  job = *claim(db, 100, 0);
  EXPECT_EQ(job.attempts, 2);
  // The server was killed: whoever takes over gets no attempt less, and the other has no say any
  // more.
  const Job taken_over = *claim(db, 200, 150);
  // The claim made at 100 lies before the stale limit of 150, so the job was handed out again.
  EXPECT_EQ(taken_over.attempts, 2);
  EXPECT_FALSE(fail(db, job, "late", {}, 201));
  EXPECT_TRUE(fail(db, taken_over, unreached_errors[0], {}, 201));
  EXPECT_EQ(report(db).failed_sessions.at(0).session_id, session.text());
  EXPECT_EQ(requeue_unreached(db, 202, 10), 1);
  job = *claim(db, 202, 0);
  EXPECT_TRUE(release(db, job, 300));
  // The claim at 202 was the third try and release took it back, so this is the third again.
  EXPECT_EQ(claim(db, 300, 0)->attempts, 3);
}

}  // namespace
}  // namespace orvane::consolidation_queue
