/*
 * Checks byte_size_text on both sides of a change of unit, where rounding decides, and beyond its
 * largest unit.
 */
#include "base/byte_size.h"

#include <gtest/gtest.h>

namespace orvane {
namespace {

TEST(ByteSizeTest, IsShownInTheLargestUnitThatFits) {
  const std::pair<std::uint64_t, const char*> cases[] = {
      {1023, "1023 B"},
      {1024, "1.00 KiB"},
      {1048575, "1.00 MiB"},
      {std::uint64_t(5) << 40, "5120.00 GiB"},
  };
  for (const auto& [bytes, text] : cases) EXPECT_EQ(byte_size_text(bytes), text);
}

}  // namespace
}  // namespace orvane
