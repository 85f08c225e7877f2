#include "store/care/backfills.h"

#include <gtest/gtest.h>
#include <limits>

#include "store/migrations.h"
#include "store/pages/test_pages.h"

namespace orvane {
namespace {

TEST(BackfillsTest, AWatermarkStandsAtTheLastRowUntilARowBelowItChanges) {
  db::Connection db(":memory:", db::Connection::Mode::create);
  migrations::run(db);
  const auto watermark = [&] { return backfills::watermark(db, "cjk_pages"); };
  const auto finish_pass = [&] { backfills::raise_watermark(db, "cjk_pages", "pages"); };
  constexpr std::int64_t none = std::numeric_limits<std::int64_t>::min();

  finish_pass();
  EXPECT_EQ(watermark(), none) << "an empty table has no last row";

  const Uuid workspace = Uuid::generate();
  const Uuid project = Uuid::generate();
  db.run("INSERT INTO projects (id, workspace_id, name, created_at) VALUES (?1, ?2, 'api', 0)",
         project, workspace);
  for (const int row : {5, 9}) {
    db.run(
        "INSERT INTO pages (rowid, id, workspace_id, project_id, path, title, tier, body,"
        " body_sha256, created_at, updated_at) VALUES (?1, ?2, ?3, ?4, ?1, '', 'semantic', '',"
        " x'00', 0, 0)",
        row, Uuid::generate(), workspace, project);
  }
  EXPECT_EQ(watermark(), none);
  finish_pass();
  EXPECT_EQ(watermark(), 9);

  db.run("UPDATE pages SET pinned = 1");
  EXPECT_EQ(watermark(), 9);
  db.run("UPDATE pages SET body = '記憶' WHERE rowid = 5");
  EXPECT_EQ(watermark(), 4);
  EXPECT_EQ(backfills::index_cjk_words(db), 2);
  EXPECT_EQ(watermark(), 9);
  EXPECT_EQ(db.all<int>("SELECT rowid FROM pages_cjk_fts WHERE pages_cjk_fts MATCH '記憶'"),
            std::vector<int>{5});
  EXPECT_EQ(backfills::index_cjk_words(db), 0);
}

TEST_F(PagesTest, EarlierVersionsLoseTheirSecretsOnce) {
  const std::string secret = "https://ana:hunter2hunter2@example.com";
  write(page("a.md", "old " + secret));
  write(page("a.md", "new", {{"link", secret}}));
  EXPECT_EQ(backfills::remove_secrets(db, {}), 2);
  EXPECT_EQ(
      db.value<int>("SELECT COUNT(*) FROM pages WHERE instr(body || frontmatter_json, 'hunter2')"),
      0);
  EXPECT_EQ(
      db.value<int>(
          "SELECT COUNT(*) FROM earlier_pages_fts WHERE earlier_pages_fts MATCH 'hunter2hunter2'"),
      0);
  EXPECT_EQ(backfills::remove_secrets(db, {}), 0);
}

}  // namespace
}  // namespace orvane
