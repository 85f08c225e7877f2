/*
 * Tries the phrases at word borders and the comparison of searches on small examples.
 */
#include "store/search/query_text.h"

#include <gtest/gtest.h>

namespace orvane {
namespace {

TEST(QueryTextTest, KnowsQuestionsAboutEarlierSessions) {
  for (const char* text : {"What did we change yesterday?", "yesterday's plan", "previously-merged",
                           "WHEN WE shipped", "上次的讨论", "Última sessão"})
    EXPECT_TRUE(query_text::asks_for_past_session(text)) << text;
  // Without a border after "previously" there is no match, and a plural is a different word.
  for (const char* text :
       {"", "previouslymerged", "the session, where", "sessões anteriores", "12!"})
    EXPECT_FALSE(query_text::asks_for_past_session(text)) << text;
}

TEST(QueryTextTest, ComparesSearchesByTheirWords) {
  EXPECT_EQ(query_text::normalized(" \tToken  CACHE \n"), "token cache");
  EXPECT_EQ(query_text::normalized(std::string(300, 'a')), std::string(256, 'a'));
  // In the first pair "_" parts words and the second "bar" adds nothing. In the second pair one
  // character of two is shared: 2 * 1 / (2 + 2).
  const struct {
    const char *a, *b;
    double similarity;
  } cases[] = {
      {"foo-bar", "bar_foo bar", 1}, {"記憶", "記録", 0.5}, {"a b", "a c d", 0.4}, {"a", "", 0}};
  for (const auto& [a, b, similarity] : cases)
    EXPECT_DOUBLE_EQ(query_text::similarity(a, b), similarity) << a << " " << b;
}

}  // namespace
}  // namespace orvane
