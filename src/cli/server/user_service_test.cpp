/*
 * Checks the text of units and the recognition of our own, without asking systemd.
 */
#include "cli/server/user_service.h"

#include <gtest/gtest.h>

#include "base/text.h"
#include "cli/settings/config.h"

namespace orvane::cli {
namespace {

TEST(UserService, UnitsHoldPathsAsSystemdReadsThem) {
  // "%" is doubled in both kinds of path, "$" in the arguments alone.
  const std::string unit =
      service_unit("/opt/50% $off/orvane", "/srv/a \"b\" $c\\d", "/etc/o.toml");
  EXPECT_NE(unit.find(R"(ExecStart="/opt/50%% $off/orvane" --data-dir "/srv/a \"b\" $$c\\d" )"
                      R"(--config "/etc/o.toml" serve --transport http)"),
            unit.npos)
      << unit;
  // A brace left over would be a placeholder that nobody filled.
  EXPECT_EQ(unit.find('{'), unit.npos);
  // In turn: a relative path, a line break, a quote and invalid UTF-8.
  for (const char* program : {"orvane", "/opt/a\nb/orvane", "/opt/a\"b/orvane", "/opt/\xff/orvane"})
    EXPECT_THROW(service_unit(program, "/srv/o", "/etc/o.toml"), ConfigError) << program;
}

TEST(UserService, KnowsItsUnitUntilSomebodyEditsIt) {
  const std::string unit = service_unit("/usr/bin/orvane", "/srv/o", "/etc/o.toml");
  EXPECT_TRUE(is_own_unit(unit));
  // One changed digit is enough to break the digest.
  EXPECT_FALSE(is_own_unit(text::replace_all(unit, "RestartSec=5s", "RestartSec=9s")));
  EXPECT_FALSE(is_own_unit("[Service]\nExecStart=/usr/bin/orvane serve\n"));
}

}  // namespace
}  // namespace orvane::cli
