/*
 * Passes JSON values to fault, first those that must be accepted and then those that must not, and
 * checks one message in full.
 */
#include "core/okf_rules.h"

#include <gtest/gtest.h>

namespace orvane::okf {
namespace {

TEST(OkfRules, EachMemberHasItsForm) {
  // Two folders deep, so "../b.md" stays in the bundle and three ".." lead out of it.
  const std::string path = "notes/deep/a.md";
  const auto is_fine = [&](const char* member, const char* value) {
    return !fault(member, json::parse(value), path).has_value();
  };
  // Among these are a single mapping in place of a list, a list without items, and a member that
  // has no rule.
  for (const auto& [member, value] : std::vector<std::pair<const char*, const char*>>{
           {"superseded_by", R"("../b.md")"},
           {"stale_after", R"("2026-02-28")"},
           {"stale_after", R"("2026-02-28 10:00:00Z")"},
           {"resource", R"("https://example.org/x")"},
           {"resource", R"("/notes/b.md#part")"},
           {"generated", R"({"by": "process:orvane/3.7.3", "at": "2026-01-01T00:00:00Z"})"},
           {"generated", R"({"by": "orvane/3.7.3"})"},
           {"verified", "[]"},
           {"sources", R"({"resource": "what Ana said", "author": "human:ana"})"},
           {"anything", "5"}})
    EXPECT_TRUE(is_fine(member, value)) << member << " " << value;
  // "2026-02-30" has the right form but is no day. JSON turns the two backslashes into one.
  for (const auto& [member, value] : std::vector<std::pair<const char*, const char*>>{
           {"superseded_by", R"("../../../b.md")"},
           {"stale_after", R"("2026-02-30")"},
           {"stale_after", "2026"},
           {"resource", R"("c:\\x")"},
           {"resource", R"("../../../../etc/passwd")"},
           {"generated", R"({"by": "https://example.org"})"},
           {"generated", R"("me")"},
           {"verified", R"(["ana"])"},
           {"sources", R"([{"resource": "see ../x now/../y"}])"},
           {"usage_window", R"({"from": "soon"})"}})
    EXPECT_FALSE(is_fine(member, value)) << member << " " << value;
  // The label has to show both the index in the list and the member within the item.
  EXPECT_EQ(
      fault("verified", json::parse(R"([{"at": "soon"}])"), path),
      "`verified[0].at` on notes/deep/a.md is not a valid OKF RFC 3339 date-time or YYYY-MM-DD date: \"soon\"");
}

}  // namespace
}  // namespace orvane::okf
