#include "llm/chain.h"

#include <gtest/gtest.h>

#include "llm/test_model.h"

namespace orvane::llm {
namespace {

using namespace std::chrono_literals;
using Kind = LlmError::Kind;

const LlmError overloaded(Kind::provider, "",
                          {.failure_class = FailureClass::transient, .status = 503});
const LlmError no_network(Kind::http, "", {.failure_class = FailureClass::transient});
const LlmError wrong_key(Kind::provider, "", {.status = 401});

LlmError no_credit(std::chrono::seconds wish) {
  return {Kind::provider,
          "",
          {.failure_class = FailureClass::quota_exhausted, .status = 402, .retry_after = wish}};
}

class ChainTest : public ::testing::Test {
 protected:
  void build(TestModel::Answer first, TestModel::Answer second) {
    models_ = {std::make_shared<TestModel>(std::vector{std::move(first)}, "a"),
               std::make_shared<TestModel>(std::vector{std::move(second)}, "b")};
    chain_ =
        std::make_unique<Chain>(std::vector<std::shared_ptr<Model>>(models_.begin(), models_.end()),
                                900s, [this] { return now_; });
  }
  LlmError failure() {
    try {
      chain_->complete({}, {});
    } catch (const LlmError& error) {
      return error;
    }
    return {Kind::schema, "no failure"};
  }
  std::size_t calls(std::size_t model) const { return models_[model]->requests().size(); }

  Chain::Clock::time_point now_ = Chain::Clock::now();
  std::vector<std::shared_ptr<TestModel>> models_;
  std::unique_ptr<Chain> chain_;
};

TEST_F(ChainTest, LeavesOutWhoHasFailedForAWhile) {
  build(overloaded, "yes");
  EXPECT_EQ(chain_->complete({}, {}).text, "yes");
  now_ += 29s;
  EXPECT_EQ(chain_->complete({}, {}).text, "yes");
  EXPECT_EQ(calls(0), 1u);
  const auto health = chain_->candidates();
  EXPECT_EQ(health[0].circuit_reason, "transient");
  EXPECT_EQ(health[0].last_error_status, 503);
  EXPECT_TRUE(health[1].last_selected);
  now_ += 2s;
  chain_->complete({}, {});
  EXPECT_EQ(calls(0), 2u);
}

TEST_F(ChainTest, EndsWithAFailureThatOthersWouldShare) {
  build(wrong_key, "yes");
  EXPECT_EQ(failure().status(), 401);
  EXPECT_EQ(calls(1), 0u);
}

TEST_F(ChainTest, NeverMakesAPassingFailureFinal) {
  build(overloaded, no_credit(0s));
  EXPECT_EQ(failure().kind(), Kind::all_candidates_failed);
  const LlmError again = failure();
  EXPECT_EQ(again.attempted(), 0u);
  EXPECT_EQ(again.failure_class(), FailureClass::transient);

  // The stand-in's wrong key says nothing about the question.
  build(overloaded, wrong_key);
  EXPECT_EQ(failure().status(), 401);
  EXPECT_EQ(failure().failure_class(), FailureClass::transient);
  build(no_credit(60s), wrong_key);
  EXPECT_EQ(failure().failure_class(), FailureClass::quota_exhausted);

  build(no_network, no_network);
  EXPECT_EQ(failure().kind(), Kind::fallback_transport_unreachable);
  EXPECT_EQ(failure().failure_class(), FailureClass::transient);
}

TEST_F(ChainTest, KnowsWhenEmptyAccountsMayBeAskedAgain) {
  build(no_credit(60s), no_credit(5000s));
  failure();
  now_ += 100s;
  const LlmError error = failure();
  EXPECT_EQ(error.kind(), Kind::fallback_quota_exhausted);
  EXPECT_EQ(error.retry_after(), 800s);
  EXPECT_EQ(error.restart_after(), 3500s);
}

TEST_F(ChainTest, TakesAStopForNoFailure) {
  build("yes", "yes");
  std::stop_source stop;
  stop.request_stop();
  EXPECT_THROW(chain_->complete({}, {.stop = stop.get_token()}), Stopped);
  EXPECT_FALSE(chain_->candidates()[0].last_error_at);
  EXPECT_EQ(calls(1), 0u);
}

}  // namespace
}  // namespace orvane::llm
