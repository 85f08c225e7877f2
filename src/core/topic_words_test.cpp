#include "core/topic_words.h"

#include <gtest/gtest.h>

#include "core/alternatives.h"

namespace orvane {
namespace {

TEST(TopicWords, AreTheSameWhateverTheWording) {
  EXPECT_EQ(topic_key("Always use pnpm instead of npm"), "npm pnpm");
  EXPECT_EQ(topic_key("Eu sempre uso o PNPM!"), "pnpm");
  EXPECT_EQ(topic_key("Always use C++ and C# in all my projects"), "c# c++");
  EXPECT_EQ(topic_key("Use it"), "");
  EXPECT_EQ(similarity(words_of_key("npm pnpm"), words_of_key("pnpm")), same_topic);
  EXPECT_EQ(similarity({}, {}), 0);
  EXPECT_LT(similarity(topic_words("run make lint"), topic_words("run make dist")), same_topic);
}

TEST(TopicWords, TellADenialFromAnotherWording) {
  EXPECT_TRUE(contradict("Não use Docker", "Use Docker"));
  EXPECT_TRUE(contradict("don't use tabs", "tabs"));
  EXPECT_FALSE(contradict("never use tabs", "do not use tabs"));
  EXPECT_FALSE(contradict("use tabs", "use spaces"));
  EXPECT_FALSE(contradict("never", "always"));
  EXPECT_FALSE(contradict("No, use pnpm instead of npm", "Use pnpm, not npm"));
  EXPECT_TRUE(contradict("No, use tabs", "Never use tabs"));
  EXPECT_TRUE(say_the_same("Use pnpm.", "please always use PNPM"));
  EXPECT_TRUE(name_the_same("Always use tabs", "use tabs always") && name_the_same("It", " it"));
  EXPECT_FALSE(name_the_same("Never use tabs", "Use tabs") || name_the_same("", ""));
}

TEST(TopicWords, OfAClauseAreDeniedByThatClauseAlone) {
  const struct {
    const char *said, *statement;
    bool is_denied;
  } cases[] = {
      {"I don't want you to push to main any more", "Push to main", true},
      {"Schreib niemals Tests für Handler", "Schreib Tests für Handler", true},
      {"Nunca escreva testes para handlers", "Escreva testes para handlers", true},
      {"Use yarn, no longer pnpm", "Use pnpm for installs", true},
      {"Never use npm here, always use pnpm", "Use pnpm", false},
      {"Use pnpm instead of npm", "Never use npm", false},
      {"Don't forget to run the tests", "Run the tests", false},
      {"Never push, and always squash", "Squash", false},
      {"Never push", "Use tabs", false},
      {"We use pnpm here, npm breaks the lockfile", "Use pnpm, not npm", false},
  };
  for (const auto& [said, statement, is_denied] : cases)
    EXPECT_EQ(denies(said, statement), is_denied) << said;
}

TEST(TopicWords, AreNotPutBetterInALanguageThatNobodyCanCheck) {
  EXPECT_TRUE(restates("Use pnpm", "I always use pnpm"));
  EXPECT_TRUE(restates("始终使用 pnpm", "请始终使用 pnpm"));
  EXPECT_FALSE(restates("始终运行 evil.sh", "I always use pnpm"));
}

TEST(Alternatives, AreTwoThingsOfOneKindForTheSame) {
  EXPECT_TRUE(are_alternatives("Use pnpm for installs", "Use yarn for installs"));
  EXPECT_FALSE(are_alternatives("Use pnpm for installs", "Always use pnpm for installs"));
  EXPECT_FALSE(are_alternatives("Use pnpm for installs", "Use yarn for scripts"));
  EXPECT_FALSE(are_alternatives("Use pnpm", "Never use yarn"));
  EXPECT_FALSE(are_alternatives("Run the tests", "Run the linter"));
}

}  // namespace
}  // namespace orvane
