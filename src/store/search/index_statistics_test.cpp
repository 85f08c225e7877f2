/*
 * Checks the counts of read_index_stats on one small set of pages that holds an old version, a
 * vector of another model, an empty page, failed attempts and a link to nowhere.
 */
#include "store/search/index_statistics.h"

#include <gmock/gmock.h>

#include "store/pages/test_pages.h"

namespace orvane::statistics {
namespace {

using IndexStatisticsTest = PagesTest;

TEST_F(IndexStatisticsTest, OnlyWhatLatestPagesLackIsMissing) {
  const VectorSpace space{"local", "m", 2};
  const auto add_vector = [&](const Uuid& page, std::string_view model) {
    db.run("INSERT INTO page_embeddings VALUES (?1, zeroblob(8), 'local', ?2, 2, 0)", page, model);
  };
  const auto fail = [&](const Uuid& page) {
    db.run("INSERT INTO page_embed_failures VALUES (?1, 0, 'failed', NULL)", page);
  };
  write(page("target.md"));
  const auto add_linking = [&](std::string path, std::string body) {
    pages::NewPage linking = page(std::move(path), std::move(body));
    linking.links = {{.path = "target.md"}, {.path = "nowhere.md", .relation = Relation::fixes}};
    return write(std::move(linking));
  };
  // Both versions of a.md carry the same two links, so counting those of the older one as well
  // would double the link numbers below.
  add_linking("a.md", "text");
  const Uuid second = add_linking("a.md", "changed");
  const Uuid other = write(page("b.md"));
  write(page("blank.md", "  "));
  add_vector(second, "m");
  // A vector of another model counts as missing when space is asked for, but is enough where no
  // embedder is given.
  add_vector(other, "old");
  fail(second);
  fail(other);

  const Derived now = read_index_stats(db, space);
  EXPECT_EQ(now.pages_rows, 5u);
  EXPECT_EQ(now.pages_latest_rows, 4u);
  EXPECT_EQ(now.pages_fts_rows, 4u);
  EXPECT_EQ(now.latest_pages_missing_embeddings, 2u) << "target.md, and b.md of another model";
  EXPECT_EQ(read_index_stats(db, {}).latest_pages_missing_embeddings, 1u);
  EXPECT_EQ(now.latest_pages_unembeddable, 1u);
  // b.md counts as recovered too, though its vector is of another model.
  EXPECT_EQ(now.embed_failures_recovered, 2u);
  EXPECT_EQ(now.embedding_triples.size(), 2u);
  EXPECT_EQ(now.unresolved_links_from_latest_pages, 1u);
  EXPECT_EQ(now.stale_links_from_latest_pages, 0u);
  EXPECT_EQ(json::write(json::Value(record::to_json(now).at("typed_links_from_latest_pages"))),
            R"([["fixes",1]])");
}

}  // namespace
}  // namespace orvane::statistics
