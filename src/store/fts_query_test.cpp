/*
 * Compares `cjk_index_text` with the expected words for plain text, single characters and pairs,
 * runs cut by punctuation or Latin words, and Arabic with vowel signs, letter variants and digits.
 */
#include "store/fts_query.h"

#include <gtest/gtest.h>

namespace orvane {
namespace {

TEST(FtsQueryTest, ScriptsThatTheTokenizerCannotSplitAreIndexedByCharactersAndPairs) {
  const struct {
    const char* text;
    const char* words;
  } cases[] = {
      {"plain foo-bar 12 Descrição", ""},
      {"記憶庫", "記 憶 庫 記憶 憶庫"},
      {"use 記 here, 메모 there", "記 메 모 메모"},
      {"記、憶", "記 憶"},
      {"إِدَارَة الذاكرة", "اداره الذاكره"},
      {"ملف٣", "ملف3"},
      {"記 ملف", "記 ملف"},
  };
  for (const auto& [text, words] : cases) EXPECT_EQ(fts::cjk_index_text(text), words) << text;
}

}  // namespace
}  // namespace orvane
