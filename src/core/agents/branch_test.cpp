/*
 * Builds small conversations, written as short texts or record by record, and checks which records
 * Branches reports as taken back.
 */
#include "core/agents/branch.h"

#include <gtest/gtest.h>

#include "base/text.h"

namespace orvane::transcripts {
namespace {

// "2<1?" is the record 2 behind 1, with a prompt. Returns those that were taken back.
std::string taken_back(std::string_view records) {
  Branches branches;
  const auto words = text::split(records, ' ');
  for (const std::string_view word : words) {
    // Skips the id and "<", so ids must be one character long.
    const std::string_view parent = word.substr(2);
    // In "3<?" the question mark marks a prompt and must not be taken for a parent.
    branches.add({word.substr(0, 1), parent.substr(0, parent.starts_with('?') ? 0 : 1), word.ends_with('?')});
  }
  std::string found;
  for (const std::string_view word : words)
    if (branches.is_taken_back(word.substr(0, 1))) found += word[0];
  return found;
}

TEST(BranchTest, OnlyWhatItsUserHasAskedAnewIsTakenBack) {
  EXPECT_EQ(taken_back("1<? 2<1 3<2? 4<3"), "");
  EXPECT_EQ(taken_back("1<? 2<1 3<2? 4<3 5<2? 6<5"), "34");
  EXPECT_EQ(taken_back("1<? 2<1 3<? 4<3"), "12") << "the first one";
  EXPECT_EQ(taken_back("1<? 2<1 3<2 4<2 5<4"), "") << "two tools at once";
  // The unknown parent x keeps 3 from counting as a first record, so it does not replace 1.
  EXPECT_EQ(taken_back("1<? 2<1 3<x? 4<3"), "") << "what stands between is in another file";
  // Record 3 is a first one but no prompt, so 1 was not asked anew.
  EXPECT_EQ(taken_back("1<? 2<1 3< 4<3?"), "") << "a summary took its place";
}

TEST(BranchTest, AgentsWithoutParentsSayWhereTheirUserWentBackTo) {
  using enum Node::Order;
  Branches branches;
  const auto say = [&](std::string_view id, bool is_prompt) { branches.add({id, "", is_prompt, behind_last}); };
  say("1", true), say("2", false), say("3", true), say("4", false), say("4", false);
  branches.add({"3", "", false, back_to});
  // Asks a copy, because the first question fixes the marks and `branches` has yet to receive 5
  // and 6.
  EXPECT_FALSE(Branches(branches).is_taken_back("3")) << "nothing was asked in its place";
  say("5", true), say("6", false);
  std::string found;
  for (const std::string_view id : {"1", "2", "3", "4", "5", "6"})
    if (branches.is_taken_back(id)) found += id;
  // Record 5 stands behind 2, beside 3, and so replaces 3 along with 4.
  EXPECT_EQ(found, "34");
}

}  // namespace
}  // namespace orvane::transcripts
