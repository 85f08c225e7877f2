/*
 * Checks that a model's JSON answer is read into a record, and that the error for a wrong one
 * doesn't quote it.
 */
#include "llm/structured.h"

#include <gtest/gtest.h>

#include "llm/test_model.h"

namespace orvane::llm {
namespace {

struct Review {
  std::string summary;
  std::vector<std::string> titles;

  static const record::Table& table() {
    static const auto table =
        record::Table::of<Review>("Review", {
                                                record::required<&Review::summary>("summary"),
                                                record::defaulted<&Review::titles>("titles"),
                                            });
    return table;
  }
};

TEST(StructuredTest, ReadsTheRecordAndRepeatsNothingOfAWrongAnswer) {
  // The first answer has an unknown member and lacks `titles`, which is no error; the second has a
  // text where a list belongs.
  TestModel model({json::parse(R"({"summary":"ok","more":1})"),
                   json::parse(R"({"summary":"ok","titles":"the \"secret\" merger"})")});
  EXPECT_EQ(complete_structured<Review>(model, {}, {}).summary, "ok");
  try {
    complete_structured<Review>(model, {}, {});
    ADD_FAILURE();
  } catch (const LlmError& error) {
    // Names the types alone: the answer's text could be confidential and must not reach a message.
    EXPECT_STREQ(error.what(), "serde: invalid type: a string, expected a sequence");
  }
}

}  // namespace
}  // namespace orvane::llm
