/*
 * Runs `StagedFile` and the two functions for lists of files against real files in a directory
 * made for each test. `save` plays the person with an editor, `stage` reads the file and stages a
 * new text on top of it, and the tests place a save before `install`, or between it and
 * `take_back`. What counts afterwards is the text under each name, and that no other names remain.
 */
#include "wiki/staged_file.h"

#include <fstream>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include "base/test_directory.h"
#include "wiki/errors.h"

namespace orvane::wiki {
namespace {

using testing::ElementsAre;

struct StagedFileTest : testing::Test {
  TestDirectory directory;
  // Declared before `files`, which is built from it.
  const std::filesystem::path root = directory.path() / "wiki";
  Files files{root};

  // As an editor does it.
  void save(const std::string& path, std::string_view text) { files::replace(root / path, text); }
  // What the file holds at this call counts as seen, so a later `save` is a change that `install`
  // has to notice.
  StagedFile stage(const std::string& path, std::string_view text) {
    return StagedFile(files, path, text, files.read(path));
  }
  std::vector<std::string> names() {
    std::vector<std::string> names;
    files.for_each("", [&](const std::string& path) { names.push_back(path); });
    std::ranges::sort(names);
    return names;
  }
};

TEST_F(StagedFileTest, AllFilesChangeOrNone) {
  save("p/old.md", "old");
  {
    // The list ends with this scope, before the names are checked: after `take_back` the refused
    // texts wait under temporary names, and the destructors remove them.
    std::vector<StagedFile> changes;
    for (const char* path : {"p/old.md", "p/new.md"}) changes.push_back(stage(path, "changed"));
    EXPECT_TRUE(install(changes));
    EXPECT_EQ(files.read("p/old.md"), "changed");
    EXPECT_EQ(files.read("p/new.md"), "changed");
    take_back(changes, "store failed");
  }
  EXPECT_EQ(files.read("p/old.md"), "old");
  EXPECT_THAT(names(), ElementsAre("p/old.md"));
  // Each path was reported by `install` and again by `take_back`, and is expected once.
  EXPECT_THAT(files.take_reported(), ElementsAre("p/new.md", "p/old.md"));

  std::vector<StagedFile> changes;
  changes.push_back(stage("p/old.md", ""));
  EXPECT_TRUE(install(changes));
  // With a file where the directory was, `take_back` cannot reach `p/old.md` and has to throw.
  std::filesystem::remove_all(root / "p");
  files::replace(root / "p", "in the way");
  try {
    take_back(changes, "store failed");
    ADD_FAILURE();
  } catch (const WikiError& error) {
    EXPECT_THAT(error.what(),
                testing::StartsWith("INCONSISTENT STATE: wiki files changed but store write failed "
                                    "(store failed) and rollback failed ("));
  }
}

TEST_F(StagedFileTest, WhatSomebodySavesMeanwhileStays) {
  save("old.md", "seen");
  {
    StagedFile ours = stage("old.md", "ours");
    save("old.md", "theirs");
    EXPECT_FALSE(ours.install());

    // Nothing was seen here, so `install` only moves to a free name, and the saved file has taken
    // it.
    StagedFile made = stage("new.md", "ours");
    save("new.md", "theirs");
    EXPECT_FALSE(made.install());

    StagedFile late = stage("old.md", "ours");
    EXPECT_TRUE(late.install());
    save("old.md", "later");
    // The first exchange brings out "later", which is not ours, so a second one puts it back. Then
    // "theirs" comes out, the text placed a moment before, and the loop ends.
    late.take_back();
    EXPECT_EQ(files.read("old.md"), "later");

    StagedFile first = stage("first.md", "ours");
    EXPECT_TRUE(first.install());
    save("first.md", "later");
    // There was no file before, so "later" is moved aside, found not to be ours, and moved back.
    first.take_back();
  }
  for (const char* path : {"new.md"}) EXPECT_EQ(files.read(path), "theirs");
  EXPECT_EQ(files.read("first.md"), "later");
  EXPECT_THAT(names(), ElementsAre("first.md", "new.md", "old.md"));
}

TEST_F(StagedFileTest, AFileStaysItsOwners) {
  if (::geteuid() != 0) GTEST_SKIP() << "only root can give files away";
  save("p/a.md", "old");
  ASSERT_EQ(::chown((root / "p").c_str(), 1000, 1000), 0);
  // Two different owners show whether a text took that of its file or that of its directory.
  ASSERT_EQ(::chown((root / "p/a.md").c_str(), 1001, 1001), 0);
  EXPECT_TRUE(stage("p/a.md", "ours").install());
  EXPECT_TRUE(stage("p/new/b.md", "ours").install());
  const auto owner = [&](const char* path) {
    struct stat status {};
    ::stat((root / path).c_str(), &status);
    return status.st_uid;
  };
  EXPECT_EQ(owner("p/a.md"), 1001u);
  EXPECT_EQ(owner("p/new/b.md"), 1000u);
}

// A copy over the network takes its time, and writes into the file that it has opened.
TEST_F(StagedFileTest, AFileThatIsBeingWrittenIsLeftAlone) {
  save("slow.md", "first half");
  // Stays open during `install`, which must then put the same file back: the second half goes into
  // the file that was opened, not to whatever has its name.
  std::ofstream writer(root / "slow.md", std::ios::app);
  EXPECT_FALSE(stage("slow.md", "ours").install());
  writer << ", second half";
  writer.close();
  EXPECT_EQ(files.read("slow.md"), "first half, second half");
  EXPECT_TRUE(stage("slow.md", "ours").install());
}

}  // namespace
}  // namespace orvane::wiki
