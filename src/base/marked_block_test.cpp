#include "base/marked_block.h"

#include <gtest/gtest.h>

#include "base/test_document.h"

namespace orvane {
namespace {

constexpr BlockMarkers markers = {"<!-- start -->", "<!-- end -->"};

TEST(MarkedBlockTest, OnlyTheBlockChanges) {
  const struct {
    std::string name, before, with, without;
  } cases[] = {
      {"no text", "", "<!-- start -->\nnew\n<!-- end -->\n", ""},
      {"no block, no line break", "mine", "mine\n\n<!-- start -->\nnew\n<!-- end -->\n", "mine\n"},
      {"text round it", "a\r\n\n  <!-- start --> \r\nold\r\n<!-- end -->\r\n\n\nb",
       "a\r\n\n  <!-- start -->\nnew\n<!-- end -->\n\n\nb", "a\r\n\n  \n\nb"},
      {"a sentence about it, and a begin without an end",
       "Keep `<!-- start -->`.\n<!-- start -->\nmine\n<!-- start -->\nold\n<!-- end -->\n<!-- end "
       "-->",
       "Keep `<!-- start -->`.\n<!-- start -->\nmine\n<!-- start -->\nnew\n<!-- end -->\n<!-- end "
       "-->",
       "Keep `<!-- start -->`.\n<!-- start -->\nmine\n<!-- end -->"},
      {"the end is gone", "<!-- start -->\nmine\n",
       "<!-- start -->\nmine\n\n<!-- start -->\nnew\n<!-- end -->\n", "<!-- start -->\nmine\n"},
  };
  for (const auto& each : cases) {
    const std::string with = with_marked_block(each.before, "\nnew\n", markers);
    EXPECT_EQ(with, each.with) << each.name;
    EXPECT_EQ(with_marked_block(with, "new", markers), with) << each.name;
    EXPECT_EQ(without_marked_block(with, markers), each.without) << each.name;
  }
}

TEST(MarkedBlockTest, WhateverPeopleWroteStays) {
  Chance chance;
  const char* const pieces[] = {"\n", "\r\n", "text", "<!-- start -->", "<!-- end -->", " ", "\n\n", "# A\n", "\n<!-- start -->\n",
                                "\n<!-- end -->"};
  for (int i = 0; i < 5000; ++i) {
    std::string text;
    for (std::size_t left = chance.below(10); left > 0; --left) text += chance.one_of(pieces);
    SCOPED_TRACE(text);
    const std::string with = with_marked_block(text, "new", markers);
    EXPECT_EQ(with_marked_block(with, "new", markers), with);
    const auto old = find_marked_block(text, markers);
    const std::size_t place = old ? static_cast<std::size_t>(old->data() - text.data()) : text.size();
    EXPECT_EQ(with.substr(0, place), text.substr(0, place));
    if (old) {
      EXPECT_TRUE(with.ends_with(text.substr(place + old->size())));
    }
  }
}

}  // namespace
}  // namespace orvane
