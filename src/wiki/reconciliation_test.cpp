/*
 * Changes files without telling the wiki and checks what a pass makes of the stored pages. The run
 * of the fixture moves its clock on by 300 seconds each time, so files just written count as
 * settled, while a call with now_micros() meets them fresh. The fixture retires missing pages; two
 * tests use a Reconciliation that does not, and one goes through Deletions with times of its own.
 */
#include "wiki/reconciliation.h"

#include <gtest/gtest.h>

#include "base/child_process.h"
#include "wiki/deletions.h"
#include "wiki/relocation.h"
#include "wiki/test_wiki.h"

namespace orvane::wiki {
namespace {

struct ReconciliationTest : testing::Test, TestWiki {
  Reconciliation reconciliation{wiki, true};
  Micros now = now_micros();

  // As if the next pass came at its usual time.
  Reconciliation::Report run() { return reconciliation.run(now += 300 * micros_per_second); }

  // As a person does.
  void git(std::vector<std::string> words) {
    // The identity is given with the command, so that commits do not depend on the git settings of
    // the machine.
    std::vector<std::string> command = {"git", "-C", wiki.files().root(), "-c", "user.name=ana",
                                        "-c", "user.email=ana@home"};
    std::ranges::move(words, std::back_inserter(command));
    EXPECT_EQ(run_program(command).status, 0);
  }
};

TEST_F(ReconciliationTest, ReadsWhatChangedSinceTheLastTime) {
  edit("a.md", "one");
  edit("sub/b.md", "one");
  for (const char* other : {"_meta.md", "sub/_meta.md", ".trash/a.md", "_pending/a.md", "c.txt"})
    edit(other, "no page");
  edit("log.md", "## [2026-01-01] event\n");
  edit("broken.md", std::string_view("a\0b", 3));
  // Only a.md and sub/b.md count: the names in the loop are no pages, log.md is a log, and
  // broken.md holds a zero byte.
  EXPECT_EQ(run().indexed, 2);
  EXPECT_EQ(stored("a.md")->trust, TrustClass::operator_authored);

  edit("a.md", "two");
  const auto second = run();
  // The one read is a.md and the one skipped is sub/b.md; broken.md counts as neither.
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
  // One pass without the file is not enough; the page goes in the second.
  EXPECT_EQ(run().tombstoned_missing, 0);
  EXPECT_EQ(run().tombstoned_missing, 1);
  EXPECT_FALSE(stored("a.md"));

  // A disk that is not there, or most of it.
  std::filesystem::rename(file(""), directory.path() / "away");
  // Suspicion has to last: however often the pass sees the folder gone, it must not begin to
  // retire the pages that are left.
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
  // With the real time the moved file has not settled, and the move has to be recognised all the
  // same.
  reconciliation.run(now_micros());
  EXPECT_FALSE(stored("a.md"));
  // The trust came along from the old page. A file taken in as new would be operator_authored, as
  // in the first test.
  EXPECT_EQ(stored("new/b.md")->trust, TrustClass::model_generated);
  EXPECT_TRUE(stored("gone.md")) << "nobody can say that it was meant to go";

  // A folder is renamed, and a word in it corrected.
  write("long.md", "the server listens on port 8080");
  run();
  std::filesystem::create_directory(file("ours"));
  std::filesystem::rename(file("long.md"), file("ours/long.md"));
  // One number differs, so the texts are no longer equal. The old page still has to go in a single
  // pass, where one that is merely missing would need two.
  edit("ours/long.md", "the server listens on port 9090");
  run();
  EXPECT_FALSE(stored("long.md"));
}

TEST_F(ReconciliationTest, APageThatSomebodyDeletedInTheHistoryGoesWhateverTheSettings) {
  // Keeps missing pages, so whatever goes here goes because of the history alone.
  Reconciliation careful{wiki, false};
  for (const char* path : {"a.md", "b.md", "c.md"}) write(path, path);
  wiki.history().checkpoint("first");
  git({"rm", "-q", file_of({project, "a.md"})});
  git({"commit", "-q", "-m", "wrong"});
  // Gone from the disk only, while a commit deletes a.md. This is the difference that the checks
  // below rest on.
  std::filesystem::remove(file("b.md"));
  EXPECT_EQ(careful.run(now).deleted_on_purpose, 1);
  EXPECT_FALSE(stored("a.md"));
  EXPECT_TRUE(stored("b.md"));
  EXPECT_TRUE(wiki.files().has_fault(file_of({project, "b.md"}))) << "somebody has to say so";
  edit("b.md", "back");
  std::filesystem::rename(file("c.md"), file("moved.md"));
  // The file of b.md is back, so its fault is dropped; the page of c.md went along to moved.md, so
  // it gets none.
  careful.run(now);
  for (const char* path : {"b.md", "c.md"})
    EXPECT_FALSE(wiki.files().has_fault(file_of({project, path}))) << path;
}

// On another machine that shares the wiki.
TEST_F(ReconciliationTest, APageThatWasDeletedBeforeItsProjectMovedIsGone) {
  for (const char* path : {"a.md", "b.md", "c.md"}) write(path, path);
  wiki.history().checkpoint("first");
  git({"rm", "-q", file_of({project, "a.md"})});
  git({"commit", "-q", "-m", "wrong"});
  const auto now_there = [&] {
    return store.read([&](db::Connection& db) { return *projects::get(db, project.project); });
  };
  // The row of a.md moves to a path that no commit ever held. Only by way of the project's former
  // place can the deletion be found.
  move_project(wiki, now_there(), "client", {}, Doing::really);
  wiki.history().checkpoint("move-project");
  // From here on the helpers have to look in the new place.
  project = now_there().scope;
  std::filesystem::remove(file("b.md"));
  Reconciliation(wiki, false).run(now);
  EXPECT_FALSE(stored("a.md"));
  EXPECT_TRUE(stored("b.md")) << "nobody has said that it was meant to go";
}

TEST_F(ReconciliationTest, APageGoesWithAFileThatSomebodyDeletesUnlessAlmostAllAreGone) {
  using namespace std::chrono_literals;
  for (const char* path : {"a.md", "b.md", "c.md", "d.md", "e.md", "f.md"}) write(path, path);
  // Gets its times from the test, so nothing has to wait.
  Deletions deletions{wiki};
  const auto begin = Deletions::Clock::now();
  std::filesystem::remove(file("a.md"));
  deletions.note(file_of({project, "a.md"}), begin);
  deletions.follow(begin + 1s);
  EXPECT_TRUE(stored("a.md")) << "a program may write it anew";
  // Eleven seconds after the notice are enough, where one second was not.
  deletions.follow(begin + 11s);
  EXPECT_FALSE(stored("a.md"));
  std::filesystem::rename(file(""), directory.path() / "away");
  // The notice names the whole folder. All five pages left have lost their files at once, so none
  // may go.
  deletions.note(page_file(project.workspace, project.project), begin);
  deletions.follow(begin + 11s);
  EXPECT_TRUE(stored("b.md"));
}

TEST_F(ReconciliationTest, WhatSomebodyWritesIntoAPageThatWasMergedAwayIsAPage) {
  edit("a.md", "---\ncompacted: true\nmerged_into: b.md\n---\nmerged into [[b.md]]");
  run();
  const auto is_compacted = [&] { return json::find(stored("a.md")->frontmatter, "compacted"); };
  EXPECT_TRUE(is_compacted());
  // The frontmatter still says merged, but the body is no longer the note about it, so the mark
  // has to go.
  edit("a.md", "---\ncompacted: true\nmerged_into: b.md\n---\nThe signing key is new.");
  // The second pass must not bring the mark back.
  for (int pass = 0; pass < 2; ++pass) {
    run();
    EXPECT_FALSE(is_compacted());
  }
}

}  // namespace
}  // namespace orvane::wiki
