/*
 * Parses the generated file and compares it with a default Config that has only auth laid over it,
 * so a template value that departs from its default fails the test.
 */
#include "cli/commands/first_config.h"

#include <gtest/gtest.h>

#include "base/toml.h"
#include "core/settings.h"

namespace orvane::cli {
namespace {

TEST(FirstConfigTest, ChangesNothingButWhoMayUseTheServer) {
  // The quote within the pepper shows whether values are escaped.
  const json::Object auth = {
      {"token_pepper", "p\"1"}, {"root_name", "Ana"}, {"recovery_token", "r"}};
  Config expected;
  record::lay_over(expected, {{"auth", auth}}, record::Source::json);
  const auto config = record::from_json<Config>(toml::parse(first_config(auth)));
  EXPECT_EQ(record::to_json(config), record::to_json(expected));
}

}  // namespace
}  // namespace orvane::cli
