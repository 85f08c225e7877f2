/*
 * Checks with two places that a project waits for its own run and for a free place; the stop is
 * requested beforehand, so a wait without a turn returns null at once.
 */
#include "knowledge/profile/project_turns.h"

#include <gtest/gtest.h>

namespace orvane::knowledge {
namespace {

TEST(ProjectTurnsTest, ProjectsWaitForThemselvesAndForAFreePlace) {
  const Scope a{{}, Uuid::generate()}, b{{}, Uuid::generate()}, c{{}, Uuid::generate()};
  ProjectTurns turns(2);
  std::stop_source impatient;
  impatient.request_stop();
  const auto has_to_wait = [&](const Scope& project) {
    return turns.wait(project, impatient.get_token()) == nullptr;
  };
  ProjectTurns::Turn first = turns.wait(a, {});
  EXPECT_TRUE(has_to_wait(a));
  const ProjectTurns::Turn second = turns.wait(b, {});
  EXPECT_TRUE(has_to_wait(c));
  first.reset();
  EXPECT_TRUE(has_to_wait(b));
  // The turn won here is a temporary that ends within the lambda, so c finds the place free again.
  EXPECT_FALSE(has_to_wait(a));
  EXPECT_FALSE(has_to_wait(c));
}

}  // namespace
}  // namespace orvane::knowledge
