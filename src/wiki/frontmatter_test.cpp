/*
 * Checks that a page survives the way from parse_page to render_page and back, whatever text
 * stands in the file, and that stamp_generated changes the time only for new content. Most tests
 * render twice in spirit: alone, and over the present text, whose unchanged properties must keep
 * their bytes. Fixed tables hold the known edge cases, and a loop of random files mixes them.
 * Equality of ParsedPage is the measure of a lossless round trip, while comparing strings shows
 * what became of the writing itself.
 */
#include "wiki/frontmatter.h"

#include <fmt/format.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/test_document.h"
#include "base/text.h"

namespace orvane {
namespace {

TEST(FrontmatterTest, StandsBetweenTwoLinesOfThreeHyphens) {
  const struct {
    std::string_view file, frontmatter, body;
  } cases[] = {
      {"# Title\n", "null", "# Title\n"},
      {"\xEF\xBB\xBF# Title\n", "null", "# Title\n"},
      {"---\n---\n# Title\n", "null", "# Title\n"},
      {"---\n---", "null", ""},
      {"---\na: 1\n---", R"({"a":1})", ""},
      {"\xEF\xBB\xBF---\na: 1\n---\n\ntext\n---\n", R"({"a":1})", "\ntext\n---\n"},
      {"---\r\na: 1\r\nb: 2\r\n---\r\ntext\r\n", R"({"a":1,"b":2})", "text\r\n"},
      // None: a closing line is missing, or ends in another way than the first.
      {"---\na: 1\n", "null", "---\na: 1\n"},
      {"---\r\na: 1\r\n---\n", "null", "---\r\na: 1\r\n---\n"},
      {"---\na: 1\n---\r\n", "null", "---\na: 1\n---\r\n"},
      {"---\na: 1\n----\n---\n", "null", "---\na: 1\n----\n---\n"},
      // Lines across the page.
      {"---\n- buy walnuts\n---\n## A\n", "null", "---\n- buy walnuts\n---\n## A\n"},
      {"---\n# Groceries\n---\n", "null", "---\n# Groceries\n---\n"},
  };
  for (const auto& [file, frontmatter, body] : cases) {
    const ParsedPage page = parse_page(file);
    EXPECT_EQ(json::write(page.frontmatter), frontmatter) << file;
    EXPECT_EQ(page.body, body) << file;
    // Without the present text the page has to be written from its values alone; the next line
    // offers the old file as a pattern. Both ways may give different text, but must read back as
    // the same page.
    EXPECT_EQ(parse_page(render_page(page)), page) << file;
    EXPECT_EQ(parse_page(render_page(page, file)), page) << file;
  }
  // The length is given because a view made from the literal alone would end before the zero byte,
  // and the case would test just "a".
  EXPECT_THROW(parse_page(std::string_view("a\0b", 3)), FrontmatterError);
  // This body looks like frontmatter itself. Written bare it would come back as {"a":1} with an
  // empty body, so render_page has to set it apart although the page has no properties.
  const ParsedPage misleading{nullptr, "---\na: 1\n---\n"};
  EXPECT_EQ(parse_page(render_page(misleading)), misleading);
}

TEST(FrontmatterTest, PeopleNeedNotKnowYaml) {
  const struct {
    std::string_view lines, value;
  } cases[] = {
      {"title: Plan: part two", R"({"title":"Plan: part two","a":1})"},
      {"author: @anna", R"({"author":"@anna","a":1})"},
      {"title: [Draft] Plan", R"({"title":"[Draft] Plan","a":1})"},
      {"title: *bold* idea", R"({"title":"*bold* idea","a":1})"},
      {"tpl: {{title}}", R"({"tpl":"{{title}}","a":1})"},
  };
  for (const auto& [lines, value] : cases) {
    const std::string file = fmt::format("---\n{}\na: 1\n---\ntext", lines);
    std::string fault;
    ParsedPage page = parse_page(file, &fault);
    EXPECT_EQ(json::write(page.frontmatter), value);
    EXPECT_THAT(fault, testing::StartsWith("frontmatter yaml: "));
    // A new property must not cause the odd line to be quoted or rewritten: `author: @anna` stays
    // as typed, and b follows after a.
    page.frontmatter.get_object()["b"] = 2;
    EXPECT_EQ(render_page(page, file), fmt::format("---\n{}\na: 1\nb: 2\n---\ntext", lines));
  }
}

TEST(FrontmatterTest, AByteThatIsNoUtf8SpoilsNoOther) {
  // A lone byte such as E9 is read as a Western single-byte character, while good UTF-8 in the
  // same text is left alone. A sequence that breaks off, such as E6 BC, becomes one replacement
  // character and not one for each byte.
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"caf\xE9 \x93x\x94", "café “x”"},
      {"Für Jürgen: 10 € – 漢字 🎉\nf\xFCr", "Für Jürgen: 10 € – 漢字 🎉\nfür"},
      {"漢字 \xE6\xBC", "漢字 \uFFFD"},
      {"🎉\xF0\x9F\x8E und", "🎉\uFFFD und"},
  };
  for (const auto& [file, text] : cases) EXPECT_EQ(parse_page(file).body, text);
}

// The whole was refused, but each line for itself was not, and they came to gigabytes.
TEST(FrontmatterTest, WhatWouldFillTheMemoryIsNoPage) {
  // Each line is short but unfolds: s has 250 characters, a repeats it 10 times, b holds 25,000
  // and c 250,000. With c there three times, a line comes to 777,750 characters, and sixty lines
  // to about 47 million.
  std::string file = "---\n";
  for (int i = 0; i < 60; ++i)
    file += fmt::format("m{}: [&s {:x>250}, &a [{}], &b [{}], &c [{}], *c, *c]\n", i, "",
                        "*s, *s, *s, *s, *s, *s, *s, *s, *s, *s", "*a, *a, *a, *a, *a, *a, *a, *a, *a, *a",
                        "*b, *b, *b, *b, *b, *b, *b, *b, *b, *b");
  file += "---\ntext";
  EXPECT_THROW(parse_page(file), FrontmatterError);
  const ParsedPage page{{{"a", 1}}, "new"};
  // A file that cannot be read must still be replaceable, so render_page may not pass on the error
  // that parse_page throws for the present text.
  EXPECT_EQ(parse_page(render_page(page, file)), page);
}

// A mapping in braces has no lines of its own for its properties, so a new one cannot be put
// below. The block is then written anew in the usual style, and even the unchanged tags lose their
// brackets.
TEST(FrontmatterTest, YamlStaysYaml) {
  const std::string_view file = "---\n{tags: [vpn]}\n---\ntext";
  ParsedPage page = parse_page(file);
  page.frontmatter.get_object()["tier"] = "semantic";
  EXPECT_EQ(render_page(page, file), "---\ntags:\n  - vpn\ntier: semantic\n---\ntext");
}

// Holds what the values alone do not show: comments, a blank line, wide spaces, single quotes and
// a folded text. Losing one of them makes the comparison of bytes below fail.
constexpr std::string_view by_hand = R"(---
# Ask Ana before you change this.
title:   'Token cache'   # of the API

tags: [auth, cache]
summary: >
  Tokens live
  for an hour.
# Remove in May.
pinned: true
expires_at: 2025-05-31
---
# Token cache
)";

TEST(FrontmatterTest, WhatStaysTheSameStaysAsItWasWritten) {
  ParsedPage page = parse_page(by_hand);
  EXPECT_EQ(render_page(page, by_hand), by_hand);

  json::Object& members = page.frontmatter.get_object();
  members["tags"] = json::Array{"auth"};
  // The comment directly above a property goes with it, so "# Remove in May." disappears too. The
  // one above the title stays, as its property does.
  members.stable_erase(members.find("pinned"));
  members["tier"] = "semantic";
  page.body = "text\n";
  const std::string file = render_page(page, by_hand);
  // The changed tags are written as a block list in their old place, the untouched lines keep
  // their form, and the new tier comes last.
  EXPECT_EQ(file, R"(---
# Ask Ana before you change this.
title:   'Token cache'   # of the API

tags:
  - auth
summary: >
  Tokens live
  for an hour.
expires_at: 2025-05-31
tier: semantic
---
text
)");
  EXPECT_EQ(parse_page(file), page);
}

TEST(FrontmatterTest, WhateverTheFileSaysTheNewPageReadsBackTheSame) {
  // The present texts below share some values with this page, contradict others or lack them.
  // Keeping old lines is worth nothing if it breaks the result: an alias needs its anchor, and c
  // needs its final line break.
  const ParsedPage page{{{"a", 1}, {"b", {1, 2}}, {"c", "x\n"}}, "text"};
  for (const std::string_view present : {
           "---\na: &n 1\nb: [*n, 2]\n---\n",          // an alias
           "---\nb: [1,\n2]\nc: |\n  x\na: 1\n---\n",  // a value at the edge, a text that was not
                                                       // the last
           "---\n{a: 1, b: [1, 2]}\n---\n",
           "---\n  a: 1\n  b: 3\n---\n",
           "---\na: 1\na: 2\nb: [\n---\n",  // no YAML
           "---\n- a\n- b\n---\n",
           "a: 1\n",
       })
    EXPECT_EQ(parse_page(render_page(page, present)), page) << render_page(page, present);
}

TEST(FrontmatterTest, WhateverPeopleWroteStays) {
  Chance chance;
  const char* const properties[] = {"§: 1\n", "# note\n", "\n", "§: [a, b] # two\n", "§:\n  - a\n  - b: 1\n", "§:\n- a\n",
                                    "§: |\n  one\n\n  two\n", "§: @anna\n", "§: Plan: part two\n", "\"§ x\": 'it''s'\n",
                                    "§: &x {a: 1}\n", "§: ~\n", "§: \"a\n  b\"\n"};
  const char* const pieces[] = {"# A\n", "text", "\n", "---\n", "\r\n", "\t", "ü", "\xFC", "a: 1\n", "\xE2\x80\xAA"};
  for (int i = 0; i < 600; ++i) {
    std::string file, body;
    // The number counts down and becomes part of the key, so no two properties of a file collide:
    // k3, k2, k1.
    for (std::size_t number = chance.below(6); number > 0; --number)
      file += text::replace_all(chance.one_of(properties), "§", "k" + std::to_string(number));
    for (std::size_t left = chance.below(6); left > 0; --left) body += chance.one_of(pieces);
    if (!file.empty()) file = "---\n" + file + "---\n";
    file += body;
    SCOPED_TRACE(file);
    ParsedPage page = parse_page(file);
    // Bytes that are no UTF-8 are converted on reading, so the page's text can then differ from
    // the file's, and comparing with the raw file would prove nothing.
    const bool is_utf8 = text::is_valid_utf8(file);
    if (is_utf8) {
      EXPECT_TRUE(file.ends_with(page.body));
    }
    EXPECT_EQ(parse_page(render_page(page, file)), page);
    if (!page.frontmatter.is_object()) page.frontmatter = json::Object();
    page.frontmatter.get_object()["new"] = {1, "two"};
    const std::string once = render_page(page, file);
    EXPECT_EQ(parse_page(once), page) << once;
    // Writing the same page over its own result must change no byte, or each save would leave a
    // difference in the history.
    EXPECT_EQ(render_page(page, once), once);
    if (is_utf8) {
      EXPECT_TRUE(holds_all_of(once, file)) << once;
    }
  }
}

TEST(FrontmatterTest, TellsWhenTheContentWasMade) {
  // Half a second past noon: the expected text shows that fractions are cut off and not rounded
  // up.
  constexpr Micros march = 1'740'830'400'500'000;
  constexpr std::string_view now = "2025-03-01T12:00:00Z";
  // The page is taken by value, so stamping it leaves the caller's page without the completed
  // keys, and the cases do not influence each other.
  const auto stamped = [&](ParsedPage page, std::string_view present, bool keeps_time = false) {
    stamp_generated(page, "notes/a.md", present, march, keeps_time);
    return std::string(json::text_of(*json::find(page.frontmatter, "generated"), "at"));
  };
  const ParsedPage page{{{"title", "A"}}, "text"};
  EXPECT_EQ(stamped(page, ""), now);

  ParsedPage stored = page;
  // Stamped one minute earlier, so that an old time that is kept can be told from a new one.
  stamp_generated(stored, "notes/a.md", "", march - 60 * micros_per_second);
  const std::string file = render_page(stored);
  // The page lacks the keys that stamping added to the file, and still counts as the same content.
  // Another body or another title does not.
  EXPECT_EQ(stamped(page, file), "2025-03-01T11:59:00Z") << "the same content";
  EXPECT_EQ(stamped({page.frontmatter, "other text"}, file), now);
  EXPECT_EQ(stamped({{{"title", "B"}}, "text"}, file), now);

  // The stored page is complete already, so its own time holds. Without keeps_time, and with no
  // present file to compare, the next line gets the current time.
  EXPECT_EQ(stamped(stored, "", true), "2025-03-01T11:59:00Z");
  EXPECT_EQ(stamped(stored, ""), now);
  // A summary with this text counts as one still to be completed, so even a page that brings its
  // time is stamped anew.
  stored.frontmatter.get_object()["summary"] = "Needs a description.";
  EXPECT_EQ(stamped(stored, "", true), now);
}

}  // namespace
}  // namespace orvane
