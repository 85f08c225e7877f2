/*
 * Holds read() and write() to their promises, with values compared as the JSON text of
 * json::write, so that a changed type shows too. Fixed tables pin what a text becomes, which
 * message and place an error carries, and how a value is laid out. A seeded generator then makes
 * nested values from awkward pieces and sends each through write() and back through read().
 */
#include "base/yaml.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace orvane::yaml {
namespace {

TEST(YamlTest, ReadsWhatPeopleWrite) {
  // Quotes on the right tell a text from a number: 007 stays "007" while +5 becomes 5. Infinities
  // and NaN show as null because JSON has no word for them. The keys 1 and '1' are not refused as
  // repeated, yet end as one member with the later value.
  const struct { const char *text, *value; } cases[] = {
      {"", "null"},
      {"# nothing", "null"},
      {"[0x1F, 0o17, 0b11, -0x10, 0X1F]", R"([31,15,3,-16,"0X1F"])"},
      {"[007, -012, 0, -0, +5, 0.5, 00.5, .5, 1e3]", R"(["007","-012",0,0,5,0.5,0.5,0.5,1000.0])"},
      {"[18446744073709551615, -9223372036854775808]",
       "[18446744073709551615,-9223372036854775808]"},
      {"[.inf, -.Inf, .NaN, inf, nan, 1e400, +-5, 1.2.3]",
       R"([null,null,null,"inf","nan","1e400","+-5","1.2.3"])"},
      {"[yes, no, True, ~, 2025-03-01]", R"(["yes","no",true,null,"2025-03-01"])"},
      {"['123', !!int '123', !!str 123, !note x]", R"(["123",123,"123",{"!note":"x"}])"},
      {"1: a\n'1': b\ntrue: c\n2.0: d", R"({"1":"b","true":"c","2.0":"d"})"},
      {"a: &x [1]\nb: *x", R"({"a":[1],"b":[1]})"},
      {"a: |\n  one\n  two\nb: |\n  last", R"({"a":"one\ntwo\n","b":"last"})"},
  };
  for (const auto& [text, value] : cases) EXPECT_EQ(json::write(read(text)), value) << text;
}

TEST(YamlTest, SaysWhereItDoesNotUnderstand) {
  std::string doubling = "a0: &a0 [x, x]\n";
  for (int i = 1; i < 20; ++i) doubling += fmt::format("a{0}: &a{0} [*a{1}, *a{1}]\n", i, i - 1);
  std::string large = fmt::format("a: &a {:x>1000000}\nb:\n", "");
  for (int i = 0; i < 100; ++i) large += "- *a\n";
  // Columns count characters, not bytes: in the case with é the control character is at 5,
  // although é takes two bytes.
  const struct { std::string text, message; } cases[] = {
      {"title: a\nkind: b\ntitle: c", "duplicate entry with key \"title\" at line 3 column 1"},
      {"a:\n  - b: 1\n    [c]: 2", "key must be a string at line 3 column 5"},
      {"a: 18446744073709551616",
       "integer `18446744073709551616` does not fit in 64 bits at line 1 column 4"},
      {"a: !!int x", "invalid value: `x`, expected an integer at line 1 column 4"},
      {"a: *b", "unknown anchor at line 1 column 4"},
      {"a: 1\n--- b", "more than one YAML document is not supported at line 2 column 1"},
      {"a: 1\nb: é\x07", "control characters are not allowed at line 2 column 5"},
      {"a: b: c", "mapping values are not allowed in this context at line 1 column 5"},
      {std::string(129, '['), "recursion limit exceeded at line 1 column 129"},
      {doubling, "frontmatter repeats more than 10000 YAML nodes at line 11 column 12"},
      {large, "frontmatter repeats more than 10000 YAML nodes at line 4 column 3"},
  };
  for (const auto& [text, message] : cases) {
    try {
      read(text);
      ADD_FAILURE() << message;
    } catch (const Error& error) {
      EXPECT_EQ(error.what(), message);
    }
  }
}

TEST(YamlTest, WritesWhatPeopleRead) {
  const json::Value value = json::parse(
      R"({"title":"Token cache","at":"2025-03-01","tags":["a","yes"],"none":[],)"
      R"("sources":[{"resource":"orvane://session/1","author":"process:claude"}],"text":"one\n\n  two","weight":1.0})");
  // The text has no line break at its end, hence |- instead of |, and the two spaces of its last
  // line follow the two of the block.
  EXPECT_EQ(write(value), R"(title: Token cache
at: "2025-03-01"
tags:
  - a
  - "yes"
none: []
sources:
  - resource: orvane://session/1
    author: process:claude
text: |-
  one

    two
weight: 1.0
)");
}

// Values made of what is hard to write.
class Values {
 public:
  json::Value any(int depth) {
    // At depth 0 the last two cases cannot be drawn, which ends the recursion.
    switch (pick(depth > 0 ? 9 : 7)) {
      case 0: return nullptr;
      case 1: return pick(2) == 0;
      case 2: return static_cast<std::int64_t>(random_());
      case 3: return random_();
      // At most about 1.8e19 times 1e279, so the result stays finite; an infinity would be written
      // as null.
      case 4: return static_cast<double>(random_()) * std::pow(10.0, pick(600) - 320);
      case 5:
      case 6: return json::Value(text());
      case 7: {
        json::Array items;
        for (int i = pick(4); i > 0; --i) items.push_back(any(depth - 1));
        return items;
      }
      default: {
        json::Object members;
        for (int i = pick(4); i > 0; --i) members[text()] = any(depth - 1);
        return members;
      }
    }
  }

 private:
  std::string text() {
    // The NUL needs a std::string of its own, as a plain literal would end there. The 1100 letters
    // exceed the 1024 characters that YAML allows a key without "?".
    static const std::vector<std::string> pieces = {
        "a", "word", "true", "No", "null", "~", "0", "7", "1e3", "0x1F", ".inf", "-", "---", "...", "- ",
        "?", ": ", ":", "#", " #", " ", "  ", "\t", "\n", "\n\n", "\r", "\r\n", "\"", "'", "\\", "[", "}",
        "&a", "*a", "!x", "|", ">", "%", "@", "`", "é", "日本", "😀", "\u0085", "\u00A0", "\u2028",
        "\uFEFF", "\uFFFF", "\x01", "\x7F", std::string(1, '\0'), "<<", "=", std::string(1100, 'k')};
    std::string text;
    for (int i = pick(5); i > 0; --i)
      text += pieces[static_cast<std::size_t>(pick(static_cast<int>(pieces.size())))];
    return text;
  }
  int pick(int below) { return static_cast<int>(random_() % static_cast<std::uint64_t>(below)); }

  // The fixed seed gives the same values in each run, so a failure can be repeated.
  std::mt19937_64 random_{42};
};

TEST(YamlTest, EveryValueReadsBackTheSame) {
  Values values;
  for (int i = 0; i < 20'000; ++i) {
    const json::Value value = values.any(4);
    const std::string text = write(value);
    // Without its last line break too: so it stands between the lines of a page.
    for (const std::string& given : {text, text.substr(0, text.size() - 1)}) {
      ASSERT_EQ(json::write(read(given)), json::write(value)) << text;
      // The added line breaks let the first and the last line match too.
      ASSERT_EQ(("\n" + given + "\n").find("\n---\n"), std::string::npos) << text;
    }
  }
}

}  // namespace
}  // namespace orvane::yaml
