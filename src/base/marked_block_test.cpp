#include "base/marked_block.h"

#include <gtest/gtest.h>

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

}  // namespace
}  // namespace orvane
