/*
 * Pins down which words count as stop words or function words for a configured list, the default
 * list and sample questions.
 */
#include "store/words/stopwords.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace orvane {
namespace {

TEST(StopwordsTest, ConfiguredWordsReplaceTheBuiltInOnes) {
  EXPECT_EQ(stopwords(std::nullopt).size(), 57u);
  EXPECT_TRUE(stopwords({{}}).empty());
  // Two spellings of one word fold into a single entry, and "À" shows that lowercasing reaches
  // beyond ASCII.
  const std::vector<std::string> configured = {"The", "THE", "À"};
  EXPECT_THAT(stopwords(configured), testing::UnorderedElementsAre("the", "à"));
}

TEST(StopwordsTest, KnowsFunctionWordsInTheLanguageOfAQuestion) {
  using testing::UnorderedElementsAre;
  EXPECT_THAT(function_words({"qual", "é", "o", "preço", "para", "escolas"}), UnorderedElementsAre("qual", "é", "o", "para"));
  EXPECT_THAT(function_words({"wofür", "steht", "die", "variable"}), UnorderedElementsAre("wofür", "die"));
  EXPECT_THAT(function_words({"wie", "mache", "ich", "ein", "backup"}), UnorderedElementsAre("wie", "mache", "ich", "ein"));
  // "die" is a German article above but an English verb here.
  EXPECT_THAT(function_words({"why", "does", "the", "process", "die"}), testing::IsEmpty());
}

}  // namespace
}  // namespace orvane
