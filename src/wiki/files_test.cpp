/*
 * Tests `Files` on a real tree, made anew for each test of the fixture. Many tests change that
 * tree behind the back of `Files`, with links, deep folders or a renamed root, and then look at
 * what it refuses, keeps or finds. Refusals are compared by their message, so a change of wording
 * there has to be made here too. The test of `looks_like_log_page` needs no files.
 */
#include "wiki/files.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/test_directory.h"
#include "wiki/errors.h"

namespace orvane::wiki {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

const std::string links_refused =
    "symbolic links and reparse points are not allowed in the wiki project tree";

// The order of the members matters: the directory has to exist before `root` is made from it, and
// `files` creates that root.
struct WikiFilesTest : testing::Test {
  TestDirectory directory;
  const std::filesystem::path root = directory.path() / "wiki";
  Files files{root};

  std::vector<std::string> names() {
    std::vector<std::string> names;
    files.for_each("", [&](const std::string& path) { names.push_back(path); });
    // `for_each` promises no order, so the names are sorted before they are compared.
    std::ranges::sort(names);
    return names;
  }
  template <class Body>
  static std::string failure(Body&& body) {
    // Only a WikiError becomes text. Any other exception leaves this function and fails the test.
    try {
      body();
    } catch (const WikiError& error) {
      return error.what();
    }
    return "no failure";
  }
};

TEST_F(WikiFilesTest, APathNamesOneThingBelowTheRoot) {
  // Each has an empty, "." or ".." part: "" is one empty part, "/etc/passwd" begins with one and
  // "a/" ends with one.
  for (const char* path :
       {"", ".", "..", "/etc/passwd", "../outside.md", "a/../b.md", "a//b.md", "a/./b.md", "a/"})
    EXPECT_EQ(
        failure([&] { files.read(path); }),
        fmt::format("wiki path confinement refused {}: path is not a normalized relative wiki path",
                    path));
  EXPECT_EQ(files.read("none/yet.md"), std::nullopt);
  EXPECT_THAT(names(), IsEmpty()) << "reading creates nothing";
}

// Git brings folders that no check has seen.
TEST_F(WikiFilesTest, AFolderThatCannotBeLookedThroughHoldsUpNoOther) {
  files.write("w/p/a.md", "a");
  std::filesystem::path deep = root / "w/p";
  for (int i = 0; i < 100; ++i) deep /= "d";
  std::filesystem::create_directories(deep);
  files.write("w/p/z.md", "z");
  std::vector<std::string> names;
  files.for_each("w/p", [&](const std::string& path) { names.push_back(path); }, Files::Obstacles::passed_over);
  EXPECT_THAT(names, testing::UnorderedElementsAre("w/p/a.md", "w/p/z.md"));
  // The walk turns back at the first folder that is too deep, so the whole chain below gives one
  // fault.
  EXPECT_EQ(files.faults("w/p").size(), 1u);
}

TEST_F(WikiFilesTest, NoLinkLeadsAway) {
  const std::filesystem::path outside = directory.path() / "outside";
  std::filesystem::create_directory(outside);
  files::replace(outside / "page.md", "secret");
  files.write("p/page.md", "ours");
  std::filesystem::create_directory_symlink(outside, root / "p/link");
  const std::string refused = fmt::format("wiki path confinement refused {}: {}",
                                          (root / "p/link").string(), links_refused);
  // The link is refused in the middle of a path, at its end, and when a walk merely comes upon it.
  EXPECT_EQ(failure([&] { files.read("p/link/page.md"); }), refused);
  EXPECT_EQ(failure([&] { files.write("p/link/new.md", ""); }), refused);
  EXPECT_EQ(failure([&] { files.write("p/link", ""); }), refused);
  EXPECT_EQ(failure([&] { files.remove_tree("p/link"); }), refused);
  EXPECT_EQ(failure([&] { files.check_tree("p"); }), refused);
  EXPECT_EQ(files::read(outside / "page.md"), "secret");
  EXPECT_EQ(failure([&] { files.write("p/page.md/below.md", ""); }),
            "wiki path component is not a directory: p/page.md");

  // The link leads to a proper root, and is refused all the same because the root itself may be
  // none. The message names the folder that may be moved instead.
  std::filesystem::create_directory_symlink(root, directory.path() / "linked");
  EXPECT_THAT(failure([&] { Files(directory.path() / "linked"); }), HasSubstr(fmt::format("put all of {} there", directory.path().native())));
}

TEST_F(WikiFilesTest, NothingIsWrittenWhileItsDiskIsAway) {
  files.write("p/page.md", "one");
  // The second write finds the page of the first in the root, and so notes which directory holds
  // the files.
  files.write("p/page.md", "two");
  std::filesystem::rename(root, directory.path() / "disk");
  // The first round finds no root at all, the second an empty directory, as a mount point is
  // without its disk.
  for (int i = 0; i < 2; ++i) {
    EXPECT_THAT(failure([&] { files.write("p/page.md", "three"); }),
                HasSubstr("Is its disk mounted?"));
    std::filesystem::create_directory(root);  // where it is mounted
  }
  // This would throw if the directory were not empty, so it also shows that the refused writes
  // left nothing in it.
  std::filesystem::remove(root);
  std::filesystem::rename(directory.path() / "disk", root);
  EXPECT_EQ(files.read("p/page.md"), "two");
  files.write("p/page.md", "three");
}

TEST_F(WikiFilesTest, AnInterruptedDeleteIsFoundAtTheNextStart) {
  files.write("p/page.md", "old");
  // Ends in an id, as staged files do, so `tidy` removes it. The next one lies in a folder with
  // the prefix but has a plain name itself, and stays.
  files.write("p/.orvane-tmp." + Uuid::generate().text(), "never installed");
  files.write("p/.orvane-tmp.merge-1/page.md", "another's concern");
  EXPECT_EQ(files.move_aside("p"), std::nullopt);
  EXPECT_EQ(files.move_aside("p/none.md"), std::nullopt);
  const std::string aside = files.move_aside("p/page.md").value();
  EXPECT_EQ(files.kind("p/page.md"), files::Kind::missing);

  // A second object on the same root stands for the next start; it knows the page only by the name
  // of the file set aside.
  const auto moved = Files(root).tidy();
  ASSERT_EQ(moved.size(), 1u);
  EXPECT_EQ(moved[0].path, "p/page.md");
  EXPECT_EQ(moved[0].aside, aside);
  files.rename(moved[0].aside, moved[0].path);
  EXPECT_EQ(files.read("p/page.md"), "old");
  EXPECT_THAT(names(), ElementsAre("p/.orvane-tmp.merge-1/page.md", "p/page.md"));
}

TEST_F(WikiFilesTest, WhatMovesIntoAnotherFolderLosesNothing) {
  // The same three files go into both folders: a month's ledger is to be joined, while
  // "log-format.md" has no month in its name and is a page like any other.
  const std::vector<std::pair<std::string, std::string>> both = {
      {"log-2026-01.md", "## [event]\n"}, {"log-format.md", "# A page\n"}, {"notes/a.md", "a"}};
  for (const auto& [path, content] : both) {
    files.write("w/from/" + path, content);
    files.write("w/to/" + path, content);
  }
  files.write("w/from/notes/new.md", "new");
  files.write("w/to/notes/a.md", "changed");
  std::filesystem::create_symlink("nowhere", files.root() / "w/from/.#a.md");  // as editors leave them
  files.move_into("w/from", "w/to");
  // The source is gone by now, so the second call must do nothing; otherwise the ledger below
  // would have more than two events.
  files.move_into("w/from", "w/to");
  EXPECT_EQ(files.read("w/to/log-2026-01.md"), "## [event]\n## [event]\n");
  EXPECT_EQ(files.read("w/to/log-format.md"), "# A page\n");
  EXPECT_EQ(files.read("w/to/notes/new.md"), "new");
  EXPECT_EQ(files.read("w/to/notes/a.md"), "changed");
  // "a" in the source and "changed" in the target differ, so the first is kept under "recovered".
  EXPECT_EQ(files.read("w/to/recovered/notes/a.md"), "a");
  EXPECT_TRUE(std::filesystem::is_symlink(files.root() / "w/to/.#a.md"));
  EXPECT_FALSE(std::filesystem::exists(files.root() / "w/from"));
}

TEST(LogPageTest, TheFirstLineAfterTheFrontmatterDecides) {
  // With 63 newlines between the fences the closing one is the 64th line after the opening one,
  // the last that counts; with 64 it is the 65th. The carriage returns and blanks in another case
  // may follow a fence or stand on blank lines.
  const std::pair<std::string, bool> cases[] = {
      {"## [2026-01-01] event", true},
      {"\xef\xbb\xbf## [event", true},
      {" ## [event", false},
      {"# Title\n## [event", false},
      {"", false},
      {"---\ntype: log\n--- \r\n\r\n\n## [event", true},
      {"---\ntype: log\n---\n", false},
      {"---\n" + std::string(63, '\n') + "---\n## [event", true},
      {"---\n" + std::string(64, '\n') + "---\n## [event", false},
      {"## [\xff", false},
  };
  for (const auto& [content, is_log] : cases)
    EXPECT_EQ(looks_like_log_page(content), is_log) << content;
}

TEST_F(WikiFilesTest, NamesAndContentTellLedgersFromPages) {
  // Longer than the 8192 bytes that are read first. The cut falls into the row of x, and only the
  // first line of 11 bytes is judged.
  const std::string events = "## [event]\n" + std::string(10000, 'x');
  for (const char* name : {"log.md", "log-2026-01.md", "log-2026-1.md", "logs.md"})
    files.write(name, events);
  EXPECT_TRUE(files.is_log_page("log.md"));
  EXPECT_TRUE(files.is_log_page("log-2026-01.md"));
  EXPECT_FALSE(files.is_rotated_ledger("log.md"));
  EXPECT_FALSE(files.is_log_page("log-2026-1.md"));
  EXPECT_FALSE(files.is_log_page("logs.md"));
  files.write("log.md", "# What I log");
  EXPECT_FALSE(files.is_log_page("log.md"));

  EXPECT_FALSE(files.append_events("log.md", events)) << "somebody's page";

  const std::string said = "## [2026-01-02T03:04:05Z] user-prompt | Fire Bob\n";
  for (const char* copy : {"log-2026-01.sync-conflict-20260102-030405-ABCDEFG.md", "log-2026-01 (conflicted copy).md",
                           "log-2026-01 2.md", "old/Copy of log-2026-01.md"}) {
    files.write(copy, said);
    EXPECT_TRUE(files.is_log_page(copy)) << copy;
  }
  // Begins like a page, and its event lies beyond the first 8192 bytes, so it is found only when
  // the whole file is read.
  files.write("log-2026-01.md", "# January\n\n" + std::string(10000, 'x') + "\n" + said);
  EXPECT_TRUE(files.is_log_page("log-2026-01.md")) << "with a heading of somebody's";
  // The name contains a month and the line begins with "## [", but this is not the exact name of a
  // ledger, and the line is no event.
  files.write("log-2026-01-outage.md", "## [What](why.md) | happened\n");
  EXPECT_FALSE(files.is_log_page("log-2026-01-outage.md"));
  EXPECT_EQ(files.read("log.md"), "# What I log");
}

}  // namespace
}  // namespace orvane::wiki
