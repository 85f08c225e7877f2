/*
 * Builds small webs of pages and compares what is found, in order, as text made of path, direction
 * and depth. Reader::everything() is the default, and a test narrows it where visibility matters.
 */
#include "store/pages/related_pages.h"

#include <gmock/gmock.h>

#include "store/pages/test_pages.h"

namespace orvane {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct RelatedPagesTest : PagesTest {
  void write_linked(std::string path, const std::vector<std::string>& links,
                    json::Value frontmatter = json::Object()) {
    pages::NewPage linked = page(std::move(path), "text", std::move(frontmatter));
    for (const std::string& link : links) linked.links.push_back({.path = link});
    write(std::move(linked));
  }
  Reader reader = Reader::everything();
  std::vector<std::string> around(std::string_view path, int depth) {
    std::vector<std::string> found;
    for (const RelatedPage& page : related_pages(db, scope, path, reader, depth))
      found.push_back(fmt::format("{} {} {}", page.path, page.direction, page.depth));
    return found;
  }
};

TEST_F(RelatedPagesTest, WalksAlongLinksBothWays) {
  write_linked("c.md", {"a.md"});
  write_linked("gone.md", {"c.md"}, {{"expires_at", "2020-01-01"}});
  write_linked("b.md", {"c.md", "a.md"});
  write_linked("a.md", {"b.md", "gone.md"});
  write_linked("d.md", {"a.md"});
  EXPECT_THAT(around("a.md", 1), ElementsAre("b.md link 1", "c.md backlink 1", "d.md backlink 1"));
  EXPECT_THAT(around("d.md", 2), ElementsAre("a.md link 1", "b.md link 2", "c.md backlink 2"));
  EXPECT_THAT(around("a.md", 0), IsEmpty());
  EXPECT_THAT(around("none.md", 1), IsEmpty());
}

TEST_F(RelatedPagesTest, PersonalPagesOfOthersAreNotShown) {
  write_linked("_slots/u-anna/focus.md", {});
  write_linked("a.md", {"_slots/u-anna/focus.md"});
  EXPECT_THAT(around("a.md", 1), ElementsAre("_slots/u-anna/focus.md link 1"));
  // With slots of another person as the reader's own, the page that was just found disappears.
  reader.own_slots = "_slots/u-bob/";
  EXPECT_THAT(around("a.md", 1), IsEmpty());
}

TEST_F(RelatedPagesTest, StopsAtFifty) {
  std::vector<std::string> links;
  // Makes 60 pages, 10.md to 69.md, ten more than the limit, all one link away from a.md.
  for (int i = 10; i < 70; ++i) write_linked(links.emplace_back(fmt::format("{}.md", i)), {});
  write_linked("a.md", links);
  EXPECT_EQ(around("a.md", 3).size(), 50u);
}

}  // namespace
}  // namespace orvane
