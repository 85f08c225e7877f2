/*
 * Tests reading and writing together: most cases parse a text and compare what `write` makes of
 * it, so a fault on either side shows.
 */
#include "base/json.h"

#include <gtest/gtest.h>

namespace orvane::json {
namespace {

TEST(JsonTest, KeepsOrderAndEveryDigit) {
  // 9007199254740993 is 2^53 + 1 and lies halfway between two doubles; the tie goes to the even
  // one, 9007199254740992. The two long integers are the ends of what fits into 64 bits.
  for (const char* text : {
           R"({"b":1,"a":[true,null,-3],"c":{}})",
           "[0.1,1.0,1e-7,1e20,123456.789,5e-324,18446744073709551615,-9223372036854775808]",
           "9007199254740993.0",  // would round up in careless hands
           R"(["\"\\\n\u0001é😀"])",
       })
    EXPECT_EQ(write(parse(text)), std::string_view(text) == "9007199254740993.0" ? "9007199254740992.0"
                                                                                 : text);
  EXPECT_EQ(write_pretty(parse(R"({"a":[1],"b":{}})")), "{\n  \"a\": [\n    1\n  ],\n  \"b\": {}\n}");
}

TEST(JsonTest, RepeatedKeys) {
  // The later value stands at the place of the first key.
  EXPECT_EQ(write(parse(R"({"a":1,"b":2,"a":3})")), R"({"a":3,"b":2})");
  try {
    parse("{\"a\":1,\n\"a\":3}", RepeatedKeys::refused);
    FAIL();
  } catch (const ParseError& error) {
    EXPECT_TRUE(std::string_view(error.what()).starts_with("duplicate field `a` at line 2 column "))
        << error.what();
  }
}

TEST(JsonTest, RefusesWhatIsNoJsonWithoutQuotingIt) {
  // The 200 brackets go beyond the depth that the parser allows, 1e999 beyond the range of a
  // double, and the byte 0xFF is no UTF-8.
  for (const std::string& text : {std::string("{\"key\": secret}"), std::string("1 secret"),
                                  std::string("[1"), std::string(), std::string(200, '['),
                                  std::string("1e999"), std::string("\"\xff\"")}) {
    try {
      parse(text);
      ADD_FAILURE() << text;
    } catch (const ParseError& error) {
      EXPECT_EQ(std::string_view(error.what()).find("secret"), std::string_view::npos);
      EXPECT_NE(std::string_view(error.what()).find(" at line 1 column "), std::string_view::npos);
    }
  }
}

TEST(JsonTest, OneValueAtTheStart) {
  // The first length is 11: one blank in front and ten characters of the object. The bracket
  // inside the string must not end it, and the two blanks behind are not counted.
  const struct { std::string text; std::optional<std::size_t> length; } cases[] = {
      {" {\"a\": \"}\"}  and so on", 11}, {"[1][2]", 3}, {"12 apples", 2}, {"{\"a\": 1", {}}, {"so", {}}, {"", {}},
  };
  for (const auto& [text, length] : cases) {
    const auto first = parse_first(text);
    EXPECT_EQ(first ? std::optional(first->length) : std::nullopt, length) << text;
    if (first) EXPECT_EQ(first->value, parse(text.substr(0, *length)));
  }
}

}  // namespace
}  // namespace orvane::json
