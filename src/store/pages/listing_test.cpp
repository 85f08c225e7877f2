/*
 * Checks the page listings against a small set of stored pages in a test database. The fixture
 * writes four pages to one project, one of them expired and one pinned, and a fifth to a
 * restricted project, so each expected list tells by what it lacks which rule was at work. The
 * tests then add pages or change rows by SQL before they query. The order of the writes in the
 * constructor matters, since the lists of recent pages are expected newest first.
 */
#include "store/pages/listing.h"

#include <gmock/gmock.h>

#include "store/pages/test_pages.h"

namespace orvane {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct PageListingTest : PagesTest {
  const Scope secret = add_project("default", {.name = "secret"}, AccessMode::restricted);

  PageListingTest() {
    // The two names differ only where one has "_", which stands for any character in a LIKE
    // pattern. A prefix of "notes/a_" must therefore find this page and not "notes/axb.md".
    write(page("notes/a_b.md", "text", {{"tags", {"Cache"}}, {"tier", "episodic"}}));
    write(page("notes/axb.md", "text",
               {{"kind", "decision"}, {"pinned", true}, {"summary", "In short"}}));
    // Its expiry lies in the past, so lists of this project give three pages by default and four
    // with expired ones shown.
    write(page("_rules/old.md", "text", {{"expires_at", "2020-01-01"}}));
    write(page("_rules/new.md"));
    pages::NewPage hidden = page("notes/hidden.md");
    hidden.scope = secret;
    write(hidden);
  }

  static std::vector<std::string> paths(const auto& listed) {
    std::vector<std::string> paths;
    for (const auto& entry : listed) paths.push_back(entry.path);
    return paths;
  }
};

TEST_F(PageListingTest, HeadingsComeByPath) {
  const std::vector<pages::Heading> pages = pages::headings(db, scope);
  // The order is by bytes: "_" comes before "n", and in the last two names "_" comes before "x".
  EXPECT_THAT(paths(pages), ElementsAre("_rules/new.md", "notes/a_b.md", "notes/axb.md"));
  EXPECT_EQ(pages[0].kind, "rule");
  EXPECT_EQ(pages[1].tier, Tier::episodic);
  EXPECT_EQ(pages[2].kind, "decision") << "the frontmatter counts more than the folder";
  EXPECT_EQ(pages::headings(db, scope, pages::Expired::shown).size(), 4u);
}

TEST_F(PageListingTest, FiltersNarrowWhatIsRecent) {
  // Kind and tag are found whatever their letter case, "Rule" as well as "cache" for the stored
  // "Cache", while the path prefix is exact, so "Notes/" finds nothing.
  const struct {
    pages::Filter filter;
    std::vector<std::string> expected;
  } cases[] = {
      {{}, {"_rules/new.md", "notes/axb.md", "notes/a_b.md"}},
      {{.kind = "Rule"}, {"_rules/new.md"}},
      {{.tier = "episodic"}, {"notes/a_b.md"}},
      {{.path_prefix = "notes/a_"}, {"notes/a_b.md"}},
      {{.path_prefix = "Notes/"}, {}},
      {{.tag = "cache"}, {"notes/a_b.md"}},
      {{.kind = "note", .tag = "other"}, {}},
  };
  for (const auto& [filter, expected] : cases)
    EXPECT_EQ(paths(pages::recent(db, scope, Reader::everything(), filter, 10)), expected);
  EXPECT_THAT(paths(pages::recent(db, scope, Reader::everything(), {}, 1)), ElementsAre("_rules/new.md"));

  const std::vector<pages::Preview> pinned = pages::recent_pinned(db, scope, Reader::everything(), {}, 10);
  EXPECT_THAT(paths(pinned), ElementsAre("notes/axb.md"));
  EXPECT_EQ(pinned[0].snippet, "In short");
  EXPECT_EQ(pinned[0].project, "api");
}

TEST_F(PageListingTest, NobodySeesPagesThatAreClosedToThem) {
  write(page("_slots/u-anna/plan.md", "Text"));
  // Five are the three live pages of the open project, the new slot and the page in the restricted
  // project. A default reader loses the last two, which leaves three.
  EXPECT_EQ(pages::recent_anywhere(db, Reader::everything(), {}, 10).size(), 5u);
  EXPECT_EQ(pages::recent_anywhere(db, {}, {}, 10).size(), 3u);
  EXPECT_EQ(pages::recent(db, scope, {.own_slots = "_slots/u-ben/"}, {}, 10).size(), 3u);
  const Uuid hidden = *pages::latest_id(db, secret, "notes/hidden.md");
  EXPECT_TRUE(pages::detail(db, hidden, {.is_unrestricted = true}));
  EXPECT_FALSE(pages::detail(db, hidden, {}));
  EXPECT_FALSE(pages::is_visible(db, secret, "notes/hidden.md", {}));
  EXPECT_TRUE(pages::is_visible(db, scope, "_rules/new.md", {}));
  EXPECT_FALSE(pages::is_visible(db, scope, "_rules/old.md", {}));
}

TEST_F(PageListingTest, ChangesCanBeReadInPieces) {
  // Both notes now share one time, so only the path can tell where reading stopped between them.
  // With time 5 and "notes/a_b.md" the other note still follows; with time 5 alone both are passed
  // over.
  db.run("UPDATE pages SET updated_at = 5 WHERE path LIKE 'notes/%'");
  db.run("UPDATE pages SET updated_at = 6 WHERE path LIKE '_rules/%'");
  EXPECT_THAT(paths(pages::changed_since(db, scope, Reader::everything(), 4, {}, 1)), ElementsAre("notes/a_b.md"));
  EXPECT_THAT(paths(pages::changed_since(db, scope, Reader::everything(), 5, "notes/a_b.md", 9)),
              ElementsAre("notes/axb.md", "_rules/new.md"));
  EXPECT_THAT(paths(pages::changed_since(db, scope, Reader::everything(), 5, {}, 9)), ElementsAre("_rules/new.md"));
  EXPECT_THAT(paths(pages::changed_since(db, scope, Reader::everything(), 6, {}, 9)), IsEmpty());
}

TEST_F(PageListingTest, DetailsTellOfTheFirstVersionAndTheLastAuthor) {
  const Uuid ana = add_user("ana");
  // Read before the second write, while the path still has a single row.
  const Micros first_at =
      db.value<Micros>("SELECT created_at FROM pages WHERE path = '_rules/new.md'");
  pages::NewPage changed = page("_rules/new.md", "changed");
  changed.author = ana;
  write(changed);
  const auto detail = pages::detail(db, scope, "_rules/new.md");
  ASSERT_TRUE(detail);
  EXPECT_EQ(detail->created_at, first_at);
  EXPECT_EQ(detail->updated_at, now);
  EXPECT_EQ(detail->supersedes_path, "_rules/new.md");
  EXPECT_EQ(detail->author->username, "ana");
  EXPECT_EQ(detail->scope, scope);
  EXPECT_FALSE(pages::detail(db, scope, "missing.md"));
}

TEST_F(PageListingTest, UpkeepSeesExpiredPagesToo) {
  const std::vector<pages::Signals> signals = pages::signals(db, scope);
  EXPECT_EQ(signals.size(), 4u);
  EXPECT_EQ(pages::latest_ids(db, scope).at("_rules/old.md"),
            *pages::latest_id(db, scope, "_rules/old.md"));

  const Uuid read = signals[0].id;
  // Two different actors read the same page, so its count is 2, and the pages without a reader do
  // not appear at all.
  for (const char* actor : {"user:ana", "user:bob"})
    db.run("INSERT INTO page_access (page_id, actor) VALUES (?1, ?2)", read, actor);
  EXPECT_THAT(pages::readers(db, scope), ElementsAre(std::pair(read, 2)));
}

TEST_F(PageListingTest, PersonalSlotsAreSeenByTheirOwner) {
  for (const char* path : {"_slots/focus.md", "_slots/u-ana/focus.md", "_slots/u-b*/focus.md"})
    write(page(path));
  const auto seen = [&](std::optional<std::string> own_slots) {
    return db.value<int>(
        fmt::format("SELECT COUNT(*) FROM pages pg WHERE path GLOB '_slots/*' AND {}",
                    pages::visible("pg", 1)),
        own_slots, true, nullptr);
  };
  EXPECT_EQ(seen("_slots/"), 3);
  EXPECT_EQ(seen("_slots/u-ana/"), 2);
  EXPECT_EQ(seen("_slots/*/"), 1) << "a name is no pattern";
  EXPECT_EQ(seen({}), 1);
}

}  // namespace
}  // namespace orvane
