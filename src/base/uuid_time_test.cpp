#include "base/uuid_time.h"

#include <gtest/gtest.h>

namespace orvane {
namespace {

TEST(UuidTimeTest, AnIdTellsWhenItWasMadeAndSortsByIt) {
  const Micros before = now_micros();
  const Uuid first = Uuid::generate(), second = Uuid::generate();
  EXPECT_GE(made_at(first), before);
  EXPECT_LE(made_at(second), now_micros() + 2) << "a few in one microsecond run ahead of the clock";
  EXPECT_LT(made_at(first), made_at(second));
  EXPECT_LT(first, first_after(made_at(first)));
  EXPECT_GE(second, first_after(made_at(first)));
}

}  // namespace
}  // namespace orvane
