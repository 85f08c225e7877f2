/*
 * Feeds single transcript lines to read_antigravity_step and checks what is taken from them: the
 * words in the first test, the index and time in the second.
 */
#include "core/agents/antigravity_step.h"

#include <gtest/gtest.h>

namespace orvane {
namespace {

TEST(AntigravityStepTest, OnlyTheUsersWordsAndFinishedAnswersAreTaken) {
  struct Case {
    const char* line;
    const char* text;  // "?" where the step counts for nothing
  };
  // The rows show that user steps are matched loosely, with a prefix and in any case, while
  // "model" in lower case rules out an answer. The last row is broken JSON, which counts for
  // nothing instead of throwing.
  const Case cases[] = {
      {R"({"type":"USER_INPUT","content":"<n>x</n><USER_REQUEST> fix it </USER_REQUEST> more"})",
       "fix it"},
      {R"({"type":"step_user_input","source":"CORTEX_USER_EXPLICIT","content":["a",{"text":"b"}]})",
       "a\nb"},
      {R"({"type":"USER_INPUT","source":"SYSTEM","content":"x"})", ""},
      {R"({"type":"PLANNER_RESPONSE","source":"MODEL","status":"Done","content":"x"})", "x"},
      {R"({"type":"PLANNER_RESPONSE","source":"MODEL","content":[{"type":"thinking","text":"a"},"b"]})",
       "b"},
      {R"({"type":"PLANNER_RESPONSE","source":"MODEL","status":"running","content":"x"})", "?"},
      {R"({"type":"PLANNER_RESPONSE","source":"model","content":"x"})", "?"},
      {R"({"type":"PLANNER_RESPONSE","source":"MODEL","content":" "})", "?"},
      {R"({"type":"TOOL","content":"x"})", "?"},
      {R"({"type":"USER_INPUT")", "?"},
  };
  for (const Case& c : cases) {
    const auto step = read_antigravity_step(c.line);
    // "?" and "" must stay apart: the SYSTEM row yields a step with empty text, not a missing one.
    EXPECT_EQ(step ? step->text : "?", c.text) << c.line;
  }
}

TEST(AntigravityStepTest, AStepKnowsItsPlace) {
  const auto prompt = read_antigravity_step(
      R"({"type":"USER_INPUT","step_index":"+12","created_at":" 2026-01-02T03:04:05Z","content":"x"})");
  ASSERT_TRUE(prompt);
  // The index is written as the text "+12" and still read as a number.
  EXPECT_EQ(prompt->index, 12U);
  EXPECT_EQ(prompt->created_at, "2026-01-02T03:04:05Z");
  const auto answer = read_antigravity_step(
      R"({"type":"PLANNER_RESPONSE","source":"MODEL","step_index":-1,"content":"x"})");
  ASSERT_TRUE(answer);
  // -1 cannot be an unsigned index, but the answer itself is kept.
  EXPECT_EQ(answer->index, std::nullopt);
}

}  // namespace
}  // namespace orvane
