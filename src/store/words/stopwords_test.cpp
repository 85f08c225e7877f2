#include "store/words/stopwords.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace orvane {
namespace {

TEST(StopwordsTest, ConfiguredWordsReplaceTheBuiltInOnes) {
  EXPECT_EQ(stopwords(std::nullopt).size(), 57u);
  EXPECT_TRUE(stopwords({{}}).empty());
  const std::vector<std::string> configured = {"The", "THE", "À"};
  EXPECT_THAT(stopwords(configured), testing::UnorderedElementsAre("the", "à"));
}

}  // namespace
}  // namespace orvane
