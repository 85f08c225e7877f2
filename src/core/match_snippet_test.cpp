/*
 * Runs match_snippet on short and long texts and compares the whole result, with matches shown in
 * brackets. The helper turns plain strings into search words and swaps the two control characters
 * for "[" and "]". The last test covers the steps after that, from marked text to HTML and from
 * HTML to terminal text.
 */
#include "core/match_snippet.h"

#include <gtest/gtest.h>

#include "base/text.h"

namespace orvane {
namespace {

// With the matches in brackets.
std::string snippet(std::string_view text, const std::vector<std::string_view>& searched) {
  // The range constructor builds each SearchWord in place, which its explicit constructor allows.
  const std::vector<SearchWord> words(searched.begin(), searched.end());
  std::string snippet = match_snippet(text, words);
  snippet = text::replace_all(snippet, std::string(1, match_begin), "[");
  return text::replace_all(snippet, std::string(1, match_end), "]");
}

// Matches start only where a word starts, so "attest" is left alone. Accents do not count, but
// Korean syllables that differ in one vowel do.
TEST(MatchSnippetTest, WordsMatchByTheirBeginning) {
  const struct {
    std::string_view word, text, snippet;
  } cases[] = {
      {"deploying", "We Deployed it.", "We [Deployed] it."},
      {"test", "Tests attest", "[Tests] attest"},
      {"api", "apiary, API", "apiary, [API]"},
      {"sha256", "sha2567 and sha256", "sha2567 and [sha256]"},
      {"ultima", "A última vez", "A [última] vez"},
      {"기억", "기억 가억", "[기억] 가억"},
      {"health", "`/health` says ok", "`/[health]` says ok"},
      {"absent", "nothing here", ""},
  };
  for (const auto& [word, text, expected] : cases)
    EXPECT_EQ(snippet(text, {word}), expected) << word;
}

TEST(MatchSnippetTest, ShowsWhereMostOfTheWordsStand) {
  // The opening has "cache" twice, the end has all three words once. With 600 bytes of filler
  // between them no snippet shows both, and different words outweigh repeated ones.
  std::string text = "# Cache\n\nThe cache is old. ";
  for (int i = 0; i < 50; ++i) text += "More of it. ";
  text += "Now the token\n- cache fails";
  for (int i = 0; i < 30; ++i) text += " now and then";
  EXPECT_EQ(
      snippet(text, {"token", "cache", "fails"}),
      "…of it. Now the [token] - [cache] [fails] now and then now and then now and then now and "
      "then now and then now and…");
}

TEST(MatchSnippetTest, ShowsTheWordItselfBeforeOthersThatBeginLikeIt) {
  std::string text = "The following order is used. ";
  for (int i = 0; i < 20; ++i) text += "More of it. ";
  EXPECT_EQ(snippet(text + "OrderStateMachine knows them all.", {"orderstatemachine"}),
            "…it. More of it. [OrderStateMachine] knows them all.");
}

TEST(MatchSnippetTest, FindsWordsThatNoBlankSeparates) {
  std::string text;
  for (int i = 0; i < 30; ++i) text += "今天天气很好。";
  EXPECT_EQ(snippet(text + "请先安装打印机驱动，再重启。", {"打印", "印机", "驱动"}),
            "…天气很好。请先安装[打印机驱动]，再重启。");
}

TEST(MatchSnippetTest, BecomesHtml) {
  // The literal is split because "d" would otherwise be read as one more hex digit of \x1E. A
  // begin mark without its end stays as it is.
  EXPECT_EQ(snippet_html("a<b \x1E\"c\"\x1F & \x1E"
                         "d"),
            "a&lt;b <mark>&quot;c&quot;</mark> &amp; \x1E"
            "d");
  // Entities are undone once only: "&amp;lt;" becomes "&lt;" and not "<".
  EXPECT_EQ(snippet_text("&amp;lt; a&lt;b <mark>&quot;c&quot;</mark>", "[", "]"), "&lt; a<b [\"c\"]");
}

}  // namespace
}  // namespace orvane
