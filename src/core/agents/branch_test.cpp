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
    const std::string_view parent = word.substr(2);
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
  EXPECT_EQ(taken_back("1<? 2<1 3<x? 4<3"), "") << "what stands between is in another file";
  EXPECT_EQ(taken_back("1<? 2<1 3< 4<3?"), "") << "a summary took its place";
}

}  // namespace
}  // namespace orvane::transcripts
