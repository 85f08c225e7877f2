/*
 * Checks on real databases that compacting shrinks the file without mixing up the search index,
 * and that removing ledger versions spares other pages. The first test goes through a store, since
 * compacting must run outside a transaction. The second calls the function directly on the
 * fixture's connection, with a short prefix as the sign of a ledger.
 */
#include "store/space.h"

#include "base/test_directory.h"
#include "store/pages/test_pages.h"
#include "store/search/page_search.h"
#include "store/store.h"

namespace orvane {
namespace {

TEST(SpaceTest, CompactingGivesSpaceBackAndEachTextKeepsItsPage) {
  const TestDirectory directory;
  Store store(directory.path());
  const std::string text(20'000, 'x');
  const Scope scope = store.write("fill", [&](db::Connection& db) {
    const Uuid workspace = workspaces::get_or_create(db, "default");
    const Scope project{workspace,
                        projects::create(db, workspace, {.name = "api"}, AccessMode::open)};
    for (int i = 0; i < 100; ++i)
      pages::write(db, {.scope = project,
                        .path = fmt::format("{}.md", i),
                        .title = fmt::format("word{}", i),
                        .body = text + std::to_string(i),
                        .frontmatter = json::Object()});
    return project;
  });
  const auto size = [&] { return store.read(space::database_bytes); };
  const std::uint64_t before = size();
  store.write("delete", [&](db::Connection& db) {
    // Leaves only the page written last, behind the gap of the other 99, so that a changed row
    // number would show in the search below.
    for (int i = 0; i < 99; ++i) pages::remove(db, scope, fmt::format("{}.md", i), {});
  });
  store.write_outside_transaction("compact", space::compact);
  EXPECT_LT(size(), before / 2);
  // The indexes know pages by the numbers of their rows, which SQLite might give anew.
  const auto found = store.read([&](db::Connection& db) {
    return db.all<std::string>(
        "SELECT pg.path FROM pages_fts f JOIN pages pg ON pg.rowid = f.rowid"
        " WHERE pages_fts MATCH 'title:word99'");
  });
  EXPECT_EQ(found, std::vector<std::string>{"99.md"});
}

struct LedgerVersionsTest : PagesTest {
  space::LedgerVersions remove(bool with_latest) {
    return space::remove_ledger_versions(
        db, with_latest, [](std::string_view text) { return text.starts_with("## ["); });
  }
};

// Two pages must stay for different reasons: notes.md has the text of a ledger but not the path,
// log-2026-02.md the path but not the text.
TEST_F(LedgerVersionsTest, OnlyVersionsOfLedgersGo) {
  for (const std::string path : {"log.md", "log-2026-01.md", "notes.md"})
    for (const std::string body : {"## [1]", "## [1]\n## [2]"}) write(page(path, body));
  for (const std::string body : {"# Ideas", "# More ideas"}) write(page("log-2026-02.md", body));
  const auto former = remove(false);
  EXPECT_EQ(former.paths, 2u);
  EXPECT_EQ(former.versions, 2u);
  // The first body of each ledger, 6 bytes long, went: 2 * 6 = 12.
  EXPECT_EQ(former.bytes, 12u);
  EXPECT_EQ(remove(true).latest, 2u);
  // Both versions of notes.md and both of log-2026-02.md.
  EXPECT_EQ(count("pages"), 4);
}

}  // namespace
}  // namespace orvane
