/*
 * Checks parse_since() against a fixed present, so that the results do not depend on the clock.
 */
#include "cli/checkout/repository_sources.h"

#include <gtest/gtest.h>

namespace orvane::cli {
namespace {

TEST(RepositorySourcesTest, UnderstandsSinceWhen) {
  constexpr std::int64_t now = 1'700'000'000, day = 86'400;
  // Months count as 30 days and years as 365. The count of 99999999999999 fits into 64 bits, but
  // its product in seconds would not.
  const std::pair<std::string_view, std::optional<std::int64_t>> cases[] = {
      {"180 days ago", now - 180 * day},
      {" 1 Week ago ", now - 7 * day},
      {"2 months ago", now - 60 * day},
      {"1 year ago", now - 365 * day},
      {"2023-11-01", 1'698'796'800},
      {"2023-13-01", {}},
      {"-1 days ago", {}},
      {"99999999999999 years ago", {}},
      {"180 days", {}},
      {"lately", {}},
      {"", {}},
  };
  for (const auto& [text, since] : cases) EXPECT_EQ(parse_since(text, now), since) << text;
}

}  // namespace
}  // namespace orvane::cli
