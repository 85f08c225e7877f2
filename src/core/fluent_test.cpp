/*
 * Covers the reading and formatting of values and the listing of catalogs through the public
 * functions. `render` parses and formats in one step, with 1 as the sole singular number, so
 * errors from either step reach the same expectation.
 */
#include "core/fluent.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace orvane::fluent {
namespace {

std::string render(std::string_view value, const Arguments& arguments = {}) {
  return format(parse(value), arguments, [](std::int64_t number) { return number == 1; });
}

TEST(FluentTest, ValuesAreReadAsTheyAreMeant) {
  const struct {
    std::string_view value;
    std::string_view expected;
  } cases[] = {
      {"plain text ", "plain text"},
      {"[auth].key = { $path }.", "[auth].key = a}b."},
      {R"({ "\u000A" }next \ line { " " })", "\nnext \\ line  "},
      {R"({ "\"\\{x}" }")", "\"\\{x}\""},
      {"\n    first\n\n    second\n      indented\n", "first\n\nsecond\n  indented"},
      {"first\n    { $path }\n    last", "first\na}b\nlast"},
      {"\n    { $count ->\n        [one] one page\n       *[other] { $count } pages\n    }.",
       "2 pages."},
      {"{ $path ->\n  [x] x\n *[a] with\n  line\n}", "with\nline"},
  };
  // The argument text "a}b" shows that braces in an argument are not read as syntax. A count of 2
  // is not singular and leads to `other`.
  for (const auto& [value, expected] : cases)
    EXPECT_EQ(render(value, {{"path", "a}b"}, {"count", 2}}), expected) << value;
}

TEST(FluentTest, OnlyNumbersChooseThePlural) {
  constexpr std::string_view value =
      "{ $count ->\n [one] page\n [none] nothing\n *[other] pages\n }";
  EXPECT_EQ(render(value, {{"count", 1}}), "page");
  EXPECT_EQ(render(value, {{"count", 0}}), "pages");
  // As text, 1 carries no number, so it is merely compared with the keys and ends in the default.
  // "none" below equals a key and is chosen by that.
  EXPECT_EQ(render(value, {{"count", "1"}}), "pages");
  EXPECT_EQ(render(value, {{"count", "none"}}), "nothing");
}

TEST(FluentTest, WhatIsMalformedOrMissingFails) {
  for (const std::string_view value :
       {"{ $path", "{ path }", "}", "{ \"open }", R"({ "\u00G0" })", R"({ "\n" })",
        "{ $path ->\n [one] no default\n }", "text\n .attribute = x", "{ $missing }"})
    EXPECT_THROW(render(value, {{"path", "x"}}), Error) << value;
}

TEST(FluentTest, ACatalogIsAListOfMessages) {
  std::vector<std::string> found;
  for (const Message& message :
       messages("# a = comment\n\na = 1\nb =\n    2\n\n    c = 3\n# end\nd = = 4"))
    found.push_back(fmt::format("{}:{}", message.id, message.value));
  EXPECT_THAT(found, testing::ElementsAre("a:1", "b:\n    2\n\n    c = 3", "d:= 4"));
  // In the second catalog the comment ends message `a`, which leaves the indented line with
  // nothing to continue.
  for (const std::string_view catalog : {"a = 1\nlost line", "a = 1\n# b\n  lost line", "}"})
    EXPECT_THROW(messages(catalog), Error) << catalog;
}

}  // namespace
}  // namespace orvane::fluent
