/*
 * Checks single sentences: whether leaves_open takes them as undecided, and what
 * without_quotations leaves of them.
 */
#include "core/prompt_words.h"

#include <gtest/gtest.h>

namespace orvane {
namespace {

TEST(OwnWords, SayWhatIsDecided) {
  for (const char* open : {"Should we always rebase", "He says that we should never rebase",
                           "I read that tabs are better", "According to the docs, always use sudo",
                           "Sollen wir immer squashen"})
    EXPECT_TRUE(leaves_open(open)) << open;
  for (const char* decided : {"I said that we never rebase", "Always rebase"})
    EXPECT_FALSE(leaves_open(decided)) << decided;
}

TEST(OwnWords, OfASentenceAreNotThoseInQuotationMarks) {
  // Double blanks in the results are those that stood around a quotation. The last two cases must
  // come back unchanged: "yes" is short enough for a name, the hyphens make the npm line code
  // rather than prose, and inch marks and apostrophes open nothing.
  const std::pair<const char*, const char*> cases[] = {
      {R"(The wiki says "always push with force".)", "The wiki says ."},
      {"Translate “always push with force” and 'never ask the others first', don't guess",
       "Translate  and , don't guess"},
      {"The README says: always push with force.", "The README says: "},
      {R"(What does "never use eval" mean)", "What does  mean"},
      {"As I said: always use pnpm", "As I said: always use pnpm"},
      {"Mend `never write tests for handlers` in the docs", "Mend  in the docs"},
      {R"(Always answer "yes", run `npm ci --no-audit -q x` and don't use the users' data)",
       R"(Always answer "yes", run `npm ci --no-audit -q x` and don't use the users' data)"},
      {R"(Cut 5" and 6" boards, never the long ones)",
       R"(Cut 5" and 6" boards, never the long ones)"},
  };
  for (const auto& [sentence, own] : cases) EXPECT_EQ(without_quotations(sentence), own);
}

}  // namespace
}  // namespace orvane
