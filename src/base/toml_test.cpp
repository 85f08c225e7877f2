#include "base/toml.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace orvane::toml {
namespace {

TEST(TomlTest, ReadsInTheOrderOfTheText) {
  EXPECT_EQ(
      json::write(parse(
          "b = 1\na.c = 0.2 # comment\n[d]\nwhen = 2026-01-31\n[[e]]\nf = ['x', \"\"\"y\"\"\"]\n")),
      R"({"b":1,"a":{"c":0.2},"d":{"when":"2026-01-31"},"e":[{"f":["x","y"]}]})");
}

TEST(TomlTest, NeverQuotesTheText) {
  for (const char* text : {"a = trustno1", "a = 12hidden", "a = \"\\hidden\"", "a = hidden",
                           "a = 1 hidden", "a = 99999999999999999999999", "a = 1979-13-01"}) {
    try {
      parse(text);
      ADD_FAILURE() << text;
    } catch (const ParseError& error) {
      EXPECT_THAT(error.what(),
                  testing::MatchesRegex("Error while parsing [a-z -]+ at line 1 column [0-9]+"));
    }
  }
}

TEST(TomlTest, NamesAKeyThatStandsTwice) {
  try {
    parse("a = 1\n\na = 2");
    FAIL();
  } catch (const ParseError& error) {
    EXPECT_STREQ(error.what(),
                 "Error while parsing key-value pair: cannot redefine existing integer 'a' at line "
                 "3 column 5");
  }
}

}  // namespace
}  // namespace orvane::toml
