/*
 * Pins cjk_words for questions in three languages: function words and hiragana vanish, Han and
 * Hangul runs give pairs, katakana stays whole, and English gives nothing.
 */
#include "store/words/cjk_words.h"

#include <gtest/gtest.h>

namespace orvane {
namespace {

TEST(CjkWordsTest, ASentenceIsSearchedByWhatItIsAbout) {
  const struct {
    const char* text;
    const char* words;
  } cases[] = {
      {"什么时候部署？", "部署"},
      {"怎么回滚 release 2 的数据库", "回滚 数据 据库"},
      {"請求書はいつサーバーから送るの", "請求 求書 サーバー"},
      {"どこに送る", "送"},
      {"배포는 언제 하나요", "배포 포는"},
      {"when do we deploy", ""},
  };
  for (const auto& [text, words] : cases) EXPECT_EQ(fts::cjk_words(text), words) << text;
}

}  // namespace
}  // namespace orvane
