/*
 * Feeds page_authority a table of pages, each with a path, kind, tier, two flags and tags written
 * as JSON, and compares the weight and the session penalty that come back.
 */
#include "store/pages/authority.h"

#include <gtest/gtest.h>

namespace orvane {
namespace {

TEST(PageAuthorityTest, FollowsFromWhatThePageIs) {
  const struct {
    std::string_view path, kind;
    Tier tier;
    bool is_pinned;
    bool is_replaced;
    std::string_view tags;
    double weight, session_penalty;
  } cases[] = {
      {"notes/a.md", "note", Tier::semantic, false, false, "[]", 1.1, 0},
      {"_rules/a.md", "rule", Tier::semantic, true, false, R"([" Source_Of_Truth ","active"])", 1.5, 0},
      {"_lint/a.md", "session", Tier::episodic, false, false, "\"canonical\"", 0.57, 0.23},
      {"investigations/a.md", "note", Tier::semantic, false, false, R"(["historical"])", 0.8, 0},
      {"a.md", "decision", Tier::semantic, false, false, R"(["superseded",5,"test-fixture"])", 0.55, 0},
      {"a.md", "decision", Tier::semantic, true, true, "[]", 0.65, 0},
      {"sessions/a.md", "session", Tier::semantic, false, false, "null", 0.95, 0.15},
  };
  for (const auto& [path, kind, tier, is_pinned, is_replaced, tags, weight, session_penalty] : cases) {
    // The tags are parsed and put under the key `tags`, so a row can also hold a bare string or
    // null there, or a number among the texts.
    const auto authority =
        page_authority(path, kind, tier, is_pinned, is_replaced, json::Object{{"tags", json::parse(tags)}});
    // Values such as 0.57 have no exact double, so the results are compared with a tolerance.
    EXPECT_NEAR(authority.weight, weight, 1e-9) << path;
    EXPECT_NEAR(authority.session_penalty, session_penalty, 1e-9) << path;
  }
}

}  // namespace
}  // namespace orvane
