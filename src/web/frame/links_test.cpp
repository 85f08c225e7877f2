/*
 * Checks the encoding of names in links, the rewriting of queries and the short forms of counts
 * and durations, by comparing whole strings.
 */
#include "web/frame/links.h"

#include <gtest/gtest.h>

namespace orvane::web {
namespace {

TEST(LinksTest, NamesMayHoldAnything) {
  EXPECT_EQ(project_link("team", "my app"), "w/team/my%20app");
  // A slash is encoded in the workspace but kept in the path, and "í" becomes its two UTF-8 bytes.
  EXPECT_EQ(page_link("a/b", "100%", "notes/día?.md"), "w/a%2Fb/100%25/p/notes/d%C3%ADa%3F.md");
  EXPECT_EQ(session_link("a", "b", "x"), "w/a/b/s/x");
}

TEST(LinksTest, AnAddressHasOneQuery) {
  EXPECT_EQ(with_query("a", {{"q", "x y"}, {"none", ""}}), "a?q=x%20y");
  EXPECT_EQ(with_query("a?tab=tokens&offset=50#calls", {{"offset", "100"}}), "a?tab=tokens&offset=100#calls");
  // When the last member goes, the '?' goes with it.
  EXPECT_EQ(with_query("a?offset=50#calls", {{"offset", ""}}), "a#calls");
  EXPECT_EQ(paging("a?sort=new", 120, 50, 50, 50).at("next_link"), "a?sort=new&offset=100&limit=50");
}

TEST(LinksTest, FiguresAreShort) {
  EXPECT_EQ(compact_count(999), "999");
  // The unit is chosen before rounding, so this stays in thousands.
  EXPECT_EQ(compact_count(999'999), "1000.0k");
  EXPECT_EQ(compact_count(1'234'567), "1.2M");
  // Each end is measured from the same midnight; "soon" stands for a time that can't be parsed.
  const struct {
    const char* end;
    const char* expected;
  } cases[] = {{"2027-01-01T00:00:59.9Z", "59s"}, {"2027-01-01T01:00:00Z", "1h"}, {"2027-01-01T02:05:00Z", "2h 5m"},
               {"2027-01-02T01:00:00Z", "1d"},    {"soon", "—"}};
  for (const auto& c : cases) EXPECT_EQ(duration_label("2027-01-01T00:00:00Z", c.end), c.expected);
  EXPECT_EQ(duration_label("2027-01-01T00:00:00Z", {}), "open");
}

}  // namespace
}  // namespace orvane::web
