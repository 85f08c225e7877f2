/*
 * Checks how replies to a batch are read, with and without a result for each event, and how a time
 * limit is made from an environment variable.
 */
#include "cli/hook/delivery.h"

#include <gtest/gtest.h>

namespace orvane::cli {
namespace {

using namespace std::chrono_literals;

// Each reply is read as one for three events. So accepted 2 gives "stored" twice, an empty third
// outcome, and 2 as the event that failed.
TEST(DeliveryTest, AnswersToABatchAreReadInEachOfTheirForms) {
  const struct {
    std::string_view text;
    std::vector<std::string> outcomes;
    std::optional<std::size_t> failed;
  } cases[] = {
      {R"({"accepted":1,"results":[{"index":0,"outcome":"stored"},{"index":2,"outcome":"replayed"}]})",
       {"stored", "", "replayed"}, {}},
      {R"({"accepted":0,"results":[{"index":0,"outcome":"stored"}],"failed_index":1})", {"stored", "", ""}, 1},
      {R"({"accepted":1,"accepted_indices":[0,2]})", {"stored", "", "stored"}, {}},
      {R"({"accepted_indices":[]})", {"", "", ""}, {}},
      {R"({"accepted":2})", {"stored", "stored", ""}, 2},
      {R"({"accepted":3})", {"stored", "stored", "stored"}, {}},
  };
  for (const auto& [text, outcomes, failed] : cases) {
    const auto answer = read_batch_answer(text, 3);
    ASSERT_TRUE(answer) << text;
    EXPECT_EQ(answer->outcomes, outcomes) << text;
    EXPECT_EQ(answer->failed, failed) << text;
  }
  // No JSON, no object, or an index of 3, where three events end at 2.
  for (const std::string_view text : {"", "ok", "[]", R"({"accepted_indices":[3]})", R"({"results":[],"failed_index":3})",
                                      R"({"results":[{"index":3,"outcome":"stored"}]})"})
    EXPECT_FALSE(read_batch_answer(text, 3)) << text;
}

// Spaces and a plus sign are accepted, 90 is cut to 60, and the last number is too large for 64
// bits, so it counts as none.
TEST(DeliveryTest, TimeLimitsAreWholeMinutes) {
  const std::pair<const char*, std::chrono::seconds> cases[] = {
      {"2", 2min}, {" +7 ", 7min}, {"90", 60min}, {"0", 3s}, {"-1", 3s},
      {"+", 3s},   {"2.5", 3s},    {"", 3s},      {"99999999999999999999", 3s}};
  for (const auto& [text, limit] : cases) EXPECT_EQ(minutes_or({{"LIMIT", text}}, "LIMIT", 3s), limit) << text;
}

}  // namespace
}  // namespace orvane::cli
