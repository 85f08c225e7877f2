/*
 * Runs the functions of fts_query.h with a test database, because expression asks SQLite about
 * what it makes. Two tests cover expressions, one with fixed cases and one with random texts; the
 * next covers words, names and signs of syntax. The last two belong together: one pins the form in
 * which a text is indexed, the other the form in which it is searched for.
 */
#include "store/words/fts_query.h"

#include <gmock/gmock.h>

#include "store/test_database.h"

namespace orvane {
namespace {

using FtsQueryTest = DatabaseTest;

TEST_F(FtsQueryTest, WhatPeopleWriteBecomesAnExpression) {
  const Stopwords stopwords = {"the"};
  const std::pair<std::string, std::string_view> cases[] = {
      {"cache miss", "cache OR miss"},
      {"The cache", "cache"},
      {"the", "the"},
      {" \t", ""},
      {"foo-bar", R"(("foo-bar" OR "foo bar"))"},
      {"snake_case*", R"(("snake_case"* OR "snake case"*))"},
      {"title:cache", "{title title_parts}:cache"},
      {R"(body:"two words")", R"({body body_parts}:"two words")"},
      {"a:b", R"("a" OR "b")"},
      {"the AND cache", "the AND cache"},
      {"(alpha OR beta) gamma", "(alpha OR beta) AND gamma"},
      {R"(foo-bar "exact phrase")", R"(("foo-bar" OR "foo bar") AND "exact phrase")"},
      // What SQLite refuses is taken as words.
      {"(the cache", R"("cache")"},
      {"AND", R"("AND")"},
      {"*", R"("*")"},
      {R"(say "the end)", R"(say """the" end)"},
      {std::string("a\0b", 3), "a OR b"},
  };
  for (const auto& [text, expression] : cases)
    EXPECT_EQ(fts::expression(db, text, stopwords), expression) << text;
  // With " b" the text is two bytes longer than most_bytes, so the blank and the b are cut off and
  // one word remains.
  const std::string longest(fts::most_bytes, 'a');
  EXPECT_EQ(fts::expression(db, fmt::format("{} b", longest), {}), longest);
}

TEST_F(FtsQueryTest, NothingThatSomebodyWritesFailsTheSearch) {
  const std::string_view pieces[] = {"a", " ", "\"",     "(",    ")",   "*",    ":", "-", "^", "+",
                                     "{", "}", "title:", "NEAR", "NOT", " OR ", "'", "é", "記"};
  // A fixed start makes the same texts in each run, so a failure can be repeated; unsigned
  // overflow wraps around by definition.
  unsigned random = 1;
  for (int i = 0; i < 3000; ++i) {
    std::string text;
    for (int n = 0; n < 8; ++n) {
      random = random * 1664525 + 1013904223;
      // Takes the upper bits, as the lowest ones of such a generator repeat after few steps.
      text += pieces[(random >> 16) % std::size(pieces)];
    }
    const std::string expression = fts::expression(db, text, {});
    if (expression.empty()) continue;
    EXPECT_NO_THROW(db.one<int>("SELECT 1 FROM pages_fts WHERE pages_fts MATCH ?1", expression))
        << text << " became " << expression;
  }
}

TEST_F(FtsQueryTest, WordsComeWithoutSyntax) {
  // Only "the" is a stop word here, so "of" stays. The second foo goes because each word comes
  // once.
  const Stopwords stopwords = {"the"};
  EXPECT_THAT(fts::words("The Ação of the foo-bar, foo! Redis缓存", stopwords),
              testing::ElementsAre("ação", "of", "foo", "bar", "redis", "缓存"));
  EXPECT_THAT(fts::compound_names("--legacy-peer-deps or max_ram, not a - b_"),
              testing::ElementsAre("legacy peer deps", "max ram"));
  const auto is_written = [](std::string_view name) { return name == "iPhone"; };
  EXPECT_EQ(fts::names_apart("reserveStock(iPhone, HTTPServer)", is_written), "reserve_Stock(iPhone, HTTPServer)");
  // The texts in the next loop come close to these but lack something: the value right after
  // title:, a second quote, or a NOT without stop words around it.
  for (const char* text : {"a \"b\"", "(a OR b)", "a*", "title:a", "a NOT b"})
    EXPECT_TRUE(fts::has_syntax(text, stopwords)) << text;
  for (const char* text : {"what's a:b, or c-d?", "why does run() fail", "**a**", "title: a", "a 5\" disk",
                           "the cache must NOT grow"})
    EXPECT_FALSE(fts::has_syntax(text, stopwords)) << text;
}

TEST_F(FtsQueryTest, ScriptsThatTheTokenizerCannotSplitAreIndexedByCharactersAndPairs) {
  const struct {
    const char* text;
    // In the order of cjk_index_text: for each run its characters, then its pairs; after all runs
    // the words beside them, then Arabic ones.
    const char* words;
  } cases[] = {
      {"plain foo-bar 12 Descrição", ""},
      {"記憶庫", "記 憶 庫 記憶 憶庫"},
      {"use 記 here, 메모 there", "記 메 모 메모"},
      {"記、憶", "記 憶"},
      {"使用Postgres保存 Redis", "使 用 使用 保 存 保存 Postgres"},
      {"إِدَارَة الذاكرة", "اداره الذاكره"},
      {"ملف٣", "ملف3"},
      {"記 ملف", "記 ملف"},
  };
  for (const auto& [text, words] : cases) EXPECT_EQ(fts::cjk_index_text(text), words) << text;
}

TEST_F(FtsQueryTest, TheyAreSearchedForInTheSameForm) {
  // No value means that these tables are not asked, as for "plain 12" or for a text with NOT.
  const std::pair<std::string_view, std::optional<std::string>> cases[] = {
      {"plain 12", std::nullopt},
      {"記憶庫 x 記", R"("記憶 憶庫" OR "記")"},
      {"(title:記憶 OR x)", R"(title:"記憶")"},
      {"\"記憶\"", "\"記憶\""},
      {"記 NOT 憶", std::nullopt},
      {"3 إدارة", R"("اداره" OR "3")"},
  };
  for (const auto& [text, expression] : cases) EXPECT_EQ(fts::cjk_expression(text), expression);
}

}  // namespace
}  // namespace orvane
