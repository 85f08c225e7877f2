/*
 * Compares the result of parse_inline_value, written as JSON, with what is expected, and tries
 * texts that must give nothing.
 */
#include "base/inline_value.h"

#include <gtest/gtest.h>

namespace orvane {
namespace {

TEST(InlineValueTest, ReadsListsAndTables) {
  const struct {
    const char *text, *json;
  } cases[] = {
      {"[a, b c ,\"d, \\\"e\\\"\", 4]", R"(["a","b c","d, \"e\"","4"])"},
      {"[ ]", "[]"},
      {"[a,]", R"(["a"])"},
      {" {a = 1, \"b c\" = [{d=e}]} ", R"({"a":"1","b c":[{"d":"e"}]})"},
      {"\"4\"", R"("4")"},
      {" 0.0.0.0:49374 ", R"("0.0.0.0:49374")"},
  };
  for (const auto& [text, expected] : cases) {
    const auto value = parse_inline_value(text);
    EXPECT_EQ(value ? json::write(*value) : "nothing", expected) << text;
  }
}

TEST(InlineValueTest, TakesNothingElse) {
  for (const char* text : {"[a", "[a] b", "a, b", "{a}", "{a = 1", "\"a", "\"a\\", "[a b] c"})
    EXPECT_FALSE(parse_inline_value(text)) << text;
  // The limit on levels stops this one early; without it the reader would recurse for each of the
  // 100,000 brackets.
  EXPECT_FALSE(parse_inline_value(std::string(100'000, '[')));
}

}  // namespace
}  // namespace orvane
