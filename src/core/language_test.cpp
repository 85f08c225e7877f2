#include "core/language.h"

#include <gtest/gtest.h>
#include <re2/re2.h>

namespace orvane {
namespace {

TEST(SpokenText, HasWholeWordsOnly) {
  const SpokenText text("Don't use, instead of X:  user");
  EXPECT_TRUE(text.has("don't use") && text.has("instead of x"));
  EXPECT_FALSE(text.has("us") || text.has("of y"));
  EXPECT_EQ(text.word_count(), 6U);
}

// Whatever has words for one language has them for all: reading the files fails otherwise.
TEST(Language, IsHeardWithAccentsOrWithout) {
  using language::Meaning;
  for (const char* said : {"In ALL my projects!", "em todos os meus projetos", "in allen meinen Projekten"})
    EXPECT_TRUE(language::says(SpokenText(said), Meaning::everywhere)) << said;
  EXPECT_TRUE(language::says(SpokenText("por padrao uso tabs"), Meaning::lasting));
  EXPECT_TRUE(RE2::FullMatch("Saida", "(?i)" + language::any_of(Meaning::text)));
  EXPECT_TRUE(RE2::FullMatch("don’t agree", "(?i)" + language::any_of(Meaning::doubts)));
  for (const auto& [text, name] : {std::pair{"never push to the trunk", "en"}, {"nunca coloque segredos no git", "pt"},
                                   {"nutze immer die Tabs", "de"}, {"xyz", ""}})
    EXPECT_EQ(language::of(SpokenText(text)), name) << text;
}

}  // namespace
}  // namespace orvane
