#include "wiki/reconciliation.h"

#include <gtest/gtest.h>

#include "wiki/test_wiki.h"

namespace orvane::wiki {
namespace {

struct ReconciliationTest : testing::Test, TestWiki {
  Reconciliation reconciliation{wiki, true};
  Micros now = now_micros();

  // As if the next pass came at its usual time.
  Reconciliation::Report run() { return reconciliation.run(now += 300 * micros_per_second); }
};

TEST_F(ReconciliationTest, ReadsWhatChangedSinceTheLastTime) {
  edit("a.md", "one");
  edit("sub/b.md", "one");
  for (const char* other : {"_meta.md", "sub/_meta.md", ".trash/a.md", "_pending/a.md", "c.txt"})
    edit(other, "no page");
  edit("log.md", "## [2026-01-01] event\n");
  edit("broken.md", std::string_view("a\0b", 3));
  EXPECT_EQ(run().indexed, 2);
  EXPECT_EQ(stored("a.md")->trust, TrustClass::operator_authored);

  edit("a.md", "two");
  const auto second = run();
  EXPECT_EQ(second.indexed, 1);
  EXPECT_EQ(second.skipped_unchanged, 1);
  EXPECT_EQ(stored("a.md")->body, "two");

  // Files that changed just now may change again without looking different.
  EXPECT_EQ(reconciliation.run(now_micros()).indexed, 2);
}

TEST_F(ReconciliationTest, PagesGoWhenTheirFilesStayAway) {
  for (const char* path : {"a.md", "b.md", "c.md", "d.md", "e.md"}) write(path, "text");
  run();
  std::filesystem::remove(file("a.md"));
  EXPECT_EQ(run().tombstoned_missing, 0);
  EXPECT_EQ(run().tombstoned_missing, 1);
  EXPECT_FALSE(stored("a.md"));

  // A disk that is not there, or most of it.
  std::filesystem::rename(file(""), directory.path() / "away");
  for (int pass = 0; pass < 3; ++pass) EXPECT_EQ(run().circuit_broken_scopes, 1);
  std::filesystem::rename(directory.path() / "away", file(""));
  EXPECT_TRUE(stored("b.md"));
}

// By a program that gives no notice, or while no server runs.
TEST_F(ReconciliationTest, APageFollowsItsText) {
  write("a.md", "text");
  write("gone.md", "other text");
  run();
  std::filesystem::create_directory(file("new"));
  std::filesystem::rename(file("a.md"), file("new/b.md"));
  std::filesystem::remove(file("gone.md"));
  reconciliation.run(now_micros());
  EXPECT_FALSE(stored("a.md"));
  EXPECT_EQ(stored("new/b.md")->trust, TrustClass::model_generated);
  EXPECT_TRUE(stored("gone.md")) << "nobody can say that it was meant to go";
}

}  // namespace
}  // namespace orvane::wiki
