#include "store/search/retrieval_history.h"

#include <gmock/gmock.h>

#include "store/test_database.h"

namespace orvane {
namespace {

using RetrievalHistoryTest = DatabaseTest;

TEST_F(RetrievalHistoryTest, KeepsTheLatestSearchesOfEachSession) {
  const Scope scope = add_project("default", {.name = "api"});
  const Uuid session = Uuid::generate();
  for (int i = 1; i <= 4; ++i) {
    retrieval_history::record(
        db, scope, session,
        {.query = std::to_string(i),
         .source = "fts",
         .hits = {{.page_path = "a.md", .relevance = 0.5f}, {.page_path = "b.md"}},
         .created_at = i},
        2);
  }
  retrieval_history::record(db, scope, Uuid::generate(), {.query = "other", .source = "fts"}, 0);

  const auto history = retrieval_history::of_session(db, scope, session, 10);
  ASSERT_EQ(history.entries.size(), 2u);
  EXPECT_EQ(history.total, 2);
  EXPECT_EQ(history.entries[0].query, "4");
  EXPECT_EQ(history.entries[1].query, "3");
  EXPECT_EQ(history.entries[0].hits.at(0).relevance, 0.5f);
  EXPECT_EQ(history.entries[0].hits.at(1).page_path, "b.md");
  EXPECT_EQ(db.value<int>("SELECT COUNT(*) FROM retrieval_history_hits"), 4);
  EXPECT_EQ(retrieval_history::of_session(db, scope, session, 10, 1).entries.size(), 1u);
}

}  // namespace
}  // namespace orvane
