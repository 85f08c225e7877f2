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

TEST(TomlTest, RefusesWhatTheLibraryCannotTake) {
  const auto repeated = [](std::string_view text, int times) {
    std::string all;
    for (int i = 0; i < times; ++i) all += text;
    return all;
  };
  constexpr const char* header = "Error while parsing table header at line 2 column ";
  const struct { std::string text, message; } cases[] = {
      {"a = 1\n[", header + std::string("2")},
      {"a = 1\n[[", header + std::string("3")},
      {"a = 1\n[ # later", header + std::string("3")},
      {"a = 1\n[.capture]\nb = 1", header + std::string("2")},
      {"a" + repeated(".a", 30'000) + "=1", "tables are nested too deeply at line 1 column 130"},
      {"[a" + repeated(".a", 30'000) + "]", "tables are nested too deeply at line 1 column 131"},
      {repeated("a.a.a={", 60) + repeated("}", 60), "tables are nested too deeply at line 1 column "},
      {"a = 1\n\u00E9 = 2", "Error while parsing root table at line 2 column 1"},
  };
  for (const auto& [text, message] : cases) {
    try {
      parse(text);
      ADD_FAILURE() << message;
    } catch (const ParseError& error) {
      EXPECT_THAT(error.what(), testing::StartsWith(message));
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
