/*
 * Holds `classify` to its verdicts on statuses and bodies, and `LlmError` to the exact texts and
 * names it composes.
 */
#include "llm/error.h"

#include <gtest/gtest.h>

namespace orvane::llm {
namespace {

TEST(LlmErrorTest, TellsAnEmptyAccountFromAPassingLimit) {
  using enum FailureClass;
  // The rows go in pairs where one detail decides: "RESOURCE_EXHAUSTED" alone passes, but with
  // "PerDay" it does not. The mixed case checks the lower-casing, the raw string holds a backslash
  // and an n as JSON does, and 302 shows that bodies outside 4xx and 5xx are not searched.
  const struct {
    int status;
    const char* body;
    FailureClass expected;
  } cases[] = {
      {402, "", quota_exhausted},
      {429, R"({"code":"INSUFFICIENT_quota"})", quota_exhausted},
      {429, R"({"status":"RESOURCE_EXHAUSTED"})", transient},
      {429, R"({"status":"RESOURCE_EXHAUSTED","quotaId":"RequestsPerDayPerProject"})",
       quota_exhausted},
      {429, R"({"message":"limit: 0\nretry","status":"RESOURCE_EXHAUSTED"})", quota_exhausted},
      {429, R"({"error_code":"enforced_spend_limit_reached"})", quota_exhausted},
      {302, "insufficient_quota", permanent},
      {400, "no such model", permanent},
      {408, "", transient},
      {503, "", transient},
  };
  // The status and body are printed so that a failing row can be recognised.
  for (const auto& c : cases)
    EXPECT_EQ(classify(c.status, c.body), c.expected) << c.status << c.body;
}

// The store and operators compare these texts.
TEST(LlmErrorTest, HasTextsThatNeverChange) {
  const LlmError quota(LlmError::Kind::provider, "empty",
                       {.failure_class = FailureClass::quota_exhausted, .status = 402});
  EXPECT_STREQ(quota.what(), "provider error 402: empty");
  EXPECT_EQ(quota.class_name(), "quota-exhausted");
  // `attempted` is the number in the text.
  const LlmError chain(LlmError::Kind::fallback_transport_unreachable, "a; b", {.attempted = 2});
  EXPECT_STREQ(chain.what(), "llm fallback chain exhausted after 2 candidate(s): a; b");
  EXPECT_EQ(chain.class_name(), "fallback-transport-unreachable");
}

}  // namespace
}  // namespace orvane::llm
