/*
 * Runs a real `Watcher` thread on a test wiki, changes files behind its back and polls the store
 * until the expected text is there. Nothing tells the test when the watcher is done, so each check
 * goes through `eventually`.
 */
#include "wiki/watcher.h"

#include <gtest/gtest.h>

#include "base/text.h"
#include "wiki/test_wiki.h"

namespace orvane::wiki {
namespace {

using namespace std::chrono_literals;

struct WatcherTest : testing::Test, TestWiki {
  // A member, while the wiki is in a base class: it is built after the wiki and its thread ends
  // before the wiki goes.
  Watcher watcher{wiki, false};

  // The page's text, once it is `wanted`.
  std::string eventually(std::string_view path, std::string_view wanted) {
    // At the deadline the last text is returned, so a failed check shows what the store held
    // instead.
    const auto deadline = std::chrono::steady_clock::now() + 20s;
    for (;;) {
      const auto page = stored(path);
      const std::string body = page ? page->body : "(no page)";
      if (body == wanted || std::chrono::steady_clock::now() > deadline) return body;
      std::this_thread::sleep_for(10ms);
    }
  }
};

TEST_F(WatcherTest, FollowsWhatPeopleDo) {
  edit("notes/deep/a.md", "one");
  EXPECT_EQ(eventually("notes/deep/a.md", "one"), "one");
  edit("notes/deep/a.md", "two");
  EXPECT_EQ(eventually("notes/deep/a.md", "two"), "two");

  // Moves the whole folder: the watcher gets one change for the directory, and finds the old place
  // of each page from its path below it.
  std::filesystem::rename(file("notes"), file("texts"));
  EXPECT_EQ(eventually("texts/deep/a.md", "two"), "two");
  EXPECT_EQ(eventually("notes/deep/a.md", "(no page)"), "(no page)");
  edit("texts/deep/a.md", "three");
  EXPECT_EQ(eventually("texts/deep/a.md", "three"), "three");
}

// Faster than anybody can look.
TEST_F(WatcherTest, FollowsFilesThatMoveTwiceOrIntoNewFolders) {
  write("a.md", "one");
  write("c.md", "two");
  // `b.md` exists only for a moment. The watcher has to remember `a.md` as the first place, or the
  // page would come from a name that the store never knew.
  std::filesystem::rename(file("a.md"), file("b.md"));
  std::filesystem::create_directories(file("new/folder"));
  std::filesystem::rename(file("b.md"), file("new/folder/b.md"));
  std::filesystem::rename(file("c.md"), file("d.md"));
  std::filesystem::rename(file("d.md"), file("e.md"));
  EXPECT_EQ(eventually("new/folder/b.md", "one"), "one");
  EXPECT_EQ(eventually("a.md", "(no page)"), "(no page)");
  EXPECT_EQ(eventually("e.md", "two"), "two");
  EXPECT_EQ(eventually("c.md", "(no page)"), "(no page)");
}

TEST_F(WatcherTest, OutlivesAPageThatTheDatabaseCannotRead) {
  write("a.md", "one");
  store.write("damage", [](db::Connection& db) {
    db.run("PRAGMA ignore_check_constraints = ON");
    db.run("UPDATE pages SET tier = 'none'");
  });
  // The damaged row makes looking up the departed page fail, and the thread has to go on to
  // `b.md`.
  std::filesystem::remove(file("a.md"));
  edit("b.md", "two");
  EXPECT_EQ(eventually("b.md", "two"), "two");
}

TEST_F(WatcherTest, TakesInAProjectThatSomebodyBringsAlong) {
  write("a.md", "makes the manifests");
  const std::string manifest = files::read(file("_meta.md"));
  // From here on the helpers speak of a project that the store does not know. Its page is written
  // before its manifest, as a git client may do it.
  project.project = Uuid::generate();
  edit("b.md", "brought");
  edit("_meta.md", text::replace_all(manifest, "scratch", "other"));
  EXPECT_EQ(eventually("b.md", "brought"), "brought");
}

}  // namespace
}  // namespace orvane::wiki
