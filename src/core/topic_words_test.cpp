/*
 * Checks topics, their keys and the comparisons of sentences and titles by example.
 */
#include "core/topic_words.h"

#include <gtest/gtest.h>

namespace orvane {
namespace {

TEST(TopicWords, AreTheSameWhateverTheWording) {
  EXPECT_EQ(topic_key("Always use pnpm instead of npm"), "npm pnpm");
  EXPECT_EQ(topic_key("Eu sempre uso o PNPM!"), "pnpm");
  EXPECT_EQ(topic_key("Always use C++ and C# in all my projects"), "c# c++");
  EXPECT_EQ(topic_key("Use it"), "");
  // One shared word of two: exactly the limit from which topics are one.
  EXPECT_EQ(similarity(words_of_key("npm pnpm"), words_of_key("pnpm")), same_topic);
  EXPECT_EQ(similarity({}, {}), 0);
  // Holds only while "run" or "make" doesn't count: with both it would be 2 of 4, which is not
  // below 0.5.
  EXPECT_LT(similarity(topic_words("run make lint"), topic_words("run make dist")), same_topic);
}

TEST(TopicWords, AreOneNameInAnotherWording) {
  EXPECT_TRUE(say_the_same("Use pnpm.", "please always use PNPM"));
  EXPECT_TRUE(name_the_same("Always use tabs", "use tabs always") && name_the_same("It", " it"));
  EXPECT_FALSE(name_the_same("Never use tabs", "Use tabs") || name_the_same("", ""));
}

}  // namespace
}  // namespace orvane
