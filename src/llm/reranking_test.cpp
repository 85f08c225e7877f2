/*
 * Tests that a search gets a score for each candidate or none, and that a stuck reranker holds it
 * up just once. The first test feeds canned model answers through the reranker that build_reranker
 * makes; the second uses a fake that ends only when it is stopped.
 */
#include "llm/reranking.h"

#include <gmock/gmock.h>
#include <thread>

#include "llm/test_model.h"

namespace orvane::llm {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;

const std::vector<RerankCandidate> two{{"1", "One", "text"}, {"2", "Two", "text"}};

// What a search gets to know when the model answers this.
std::vector<float> scores(TestModel::Answer answer) {
  Config config;
  config.reranker = " LLM";
  // Declared before the reranking and so destroyed after it, as the reranker needs the chains to
  // its end.
  Chains models({.primary = std::make_shared<TestModel>(std::vector{std::move(answer)})});
  Reranking reranking(build_reranker(config, {}, models), 5s);
  return reranking.scores("which?", two, {});
}

// The model numbers candidates from 1, so candidate 2 fills the second place. Of its two scores
// the first, 0.9, stays, and 0 is a valid score.
TEST(RerankingTest, ASearchTakesAllScoresOrNone) {
  EXPECT_THAT(
      scores(json::parse(R"({"scores":[{"candidate":2,"relevance":0.9},)"
                         R"({"candidate":1,"relevance":0},{"candidate":2,"relevance":0.1}]})")),
      ElementsAre(0.0f, 0.9f));
  // In turn: candidate 1 is left out, 1.2 is out of range, 0 and 3 name neither of the two
  // candidates, and there are no scores.
  for (const char* answer :
       {R"({"scores":[{"candidate":2,"relevance":0.9}]})",
        R"({"scores":[{"candidate":1,"relevance":1.2},{"candidate":2,"relevance":1}]})",
        R"({"scores":[{"candidate":0,"relevance":1},{"candidate":3,"relevance":1}]})",
        R"({"other":1})"})
    EXPECT_THAT(scores(json::parse(answer)), IsEmpty()) << answer;
  EXPECT_THAT(scores(LlmError(LlmError::Kind::http, "gone")), IsEmpty());
}

struct SlowReranker : Reranker {
  explicit SlowReranker(int& calls) : calls(calls) {}
  std::string_view name() const override { return "slow"; }
  std::string_view model() const override { return "m"; }
  std::vector<std::optional<float>> rerank(std::string_view, const std::vector<RerankCandidate>&,
                                           const std::stop_token& stop) override {
    ++calls;
    while (!stop.stop_requested()) std::this_thread::yield();
    throw Stopped();
  }
  int& calls;
};

TEST(RerankingTest, ASearchWaitsNoLongerThanItIsTold) {
  int calls = 0;
  Reranking reranking(std::make_unique<SlowReranker>(calls), 200ms);
  // The empty token can't be stopped, so it takes the deadline of 200 ms to end the fake's loop.
  EXPECT_THAT(reranking.scores("which?", two, {}), IsEmpty());
  // The next one does not wait for it again.
  EXPECT_THAT(reranking.scores("which?", two, {}), IsEmpty());
  EXPECT_EQ(calls, 1);
}

}  // namespace
}  // namespace orvane::llm
