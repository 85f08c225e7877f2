/*
 * Runs History on a real repository in a temporary directory and checks the outcome with the git
 * program, as another client would see it. What goes through Files is reported to History;
 * files::replace() and std::filesystem change the disk without a word, as a person or a crash
 * does. commit() finds such changes by itself and throws WikiError where it cannot go on, while
 * checkpoint() returns nullopt and leaves the problem to health(). The fixture's destructor runs
 * git status and fsck after each test, so a test has to commit or remove what it made.
 */
#include "wiki/history.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <fstream>
#include <thread>
#include <unistd.h>

#include "base/child_process.h"
#include "base/test_directory.h"
#include "base/text.h"
#include "wiki/errors.h"
#include "wiki/git_clients.h"
#include "wiki/history_forgetting.h"

namespace orvane::wiki {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::SizeIs;

struct HistoryTest : testing::Test {
  TestDirectory directory;
  const std::filesystem::path root = directory.path() / "wiki";
  Files files{root};
  // Optional, so that restart() can put a new History in its place, as a new run of the server
  // would have it. It is built from files, which must therefore be declared before it.
  std::optional<History> history{files};

  // Another client: the git program, as a person with their own settings runs it.
  std::string git(std::vector<std::string> arguments) {
    // The name and address come with each command, so commits by hand work on a machine where git
    // has no identity set. They also tell these commits from those of History, whose author is
    // "orvane".
    std::vector<std::string> command = {
        "git", "-C", root, "-c", "user.name=ana", "-c", "user.email=ana@home"};
    std::ranges::move(arguments, std::back_inserter(command));
    const Finished finished = run_program(command);
    EXPECT_EQ(finished.status, 0) << finished.errors;
    return std::string(text::trim(finished.output));
  }
  std::vector<std::string> story() {
    std::vector<std::string> summaries;
    for (const History::Entry& entry : history->log(100)) summaries.push_back(entry.summary);
    return summaries;
  }
  void restart() { history.emplace(files); }
  // What every test leaves behind must satisfy git.
  ~HistoryTest() override {
    // Fails for a change that no commit took, and for an untracked file that git is not told to
    // ignore. Several tests end with a commit or a removal for this reason alone.
    EXPECT_EQ(git({"status", "--porcelain"}), "");
    EXPECT_EQ(git({"fsck", "--strict", "--no-dangling"}), "");
  }
};

TEST_F(HistoryTest, WhatIsForgottenIsInNoCommit) {
  files.write("w/other machine's/a.md", "private");
  history->commit("before the machines shared p");
  // The first commit has the page under its old folder. Forgetting "w/p" has to follow this rename
  // back, or the private text would stay there.
  files.rename("w/other machine's", "w/p");
  history->commit("about p alone");
  files.write("w/q/b.md", "b");
  files.write("w/p/a.md", "private, too");
  history->commit("about both");
  git({"tag", "-a", "v1", "-m", "a person's own"});
  files.remove_tree("w/p");
  history->forget({"w/p"});
  // The first two commits held nothing but the forgotten folder and are gone; the third also wrote
  // w/q/b.md, so it stays with that file alone.
  EXPECT_THAT(story(), ElementsAre("about both"));
  // With --all the log follows tags, too, so v1 must not go on pointing to the old commits.
  EXPECT_EQ(git({"log", "--all", "--format=%s", "--", "w/p", "w/other machine's"}), "");
  EXPECT_EQ(history->read("HEAD", "w/q/b.md"), "b");
  restart();
  files.write("w/q/b.md", "b2");
  EXPECT_TRUE(history->commit("goes on"));
}

TEST_F(HistoryTest, WhatIsForgottenAfterAKillIsInNoObject) {
  files.write("w/p/sessions/1.md", "private");
  files.write("w/p/a.md", "public");
  history->commit("memory_write_page: about the takeover");
  // Nobody has told git that the file is gone.
  std::filesystem::remove(root / "w/p/sessions/1.md");
  // Drops what was reported so far, as a kill would. The new History has to find out from the disk
  // that the page is gone.
  files.take_reported();
  restart();
  // Each star stands for one name, here "w" and "p". No file matches the second path, which is no
  // error.
  history->forget({"*/*/sessions/1.md", "*/*/sessions/2.md"});
  // This prints every object in the store, even those that no commit reaches, so it is not enough
  // that the history no longer points to the text.
  EXPECT_THAT(git({"cat-file", "--batch-all-objects", "--batch"}), Not(HasSubstr("private")));
  // The commit stays for a.md, but its summary now ends before the colon: "about the takeover"
  // went with the page.
  EXPECT_THAT(story(), ElementsAre("memory_write_page"));
}

TEST_F(HistoryTest, OthersCommitWhileTheHistoryIsWrittenAnew) {
  files.write("w/p/a.md", "private");
  files.write("w/q/a.md", "public");
  history->commit("both");
  files.remove_tree("w/p");
  history->commit("it goes");
  HistoryForgetting forgetting(root, {"w/p"});
  forgetting.rewrite();
  files.write("w/q/b.md", "meanwhile");
  // Falls between the two steps, so the history that rewrite() made lacks it. take_place() has to
  // carry it over.
  history->commit("meanwhile");
  forgetting.take_place();
  restart();
  // "it goes" did nothing but remove w/p, and without w/p it changes nothing, so it is dropped.
  EXPECT_THAT(story(), ElementsAre("meanwhile", "both"));
  EXPECT_THAT(git({"cat-file", "--batch-all-objects", "--batch"}), Not(HasSubstr("private")));
}

TEST_F(HistoryTest, ACommitTakesWhatChanged) {
  EXPECT_EQ(history->commit("nothing yet"), std::nullopt);
  files.write("w/p/a.md", "a");
  files.write("w/p/notes/b.md", "b");
  const std::string first = history->commit("first").value();
  EXPECT_EQ(history->commit("nothing new"), std::nullopt);

  files.write("w/p/notes/b.md", "b2");
  files.write("w/q/c.md", "c");
  files.remove("w/p/a.md");
  history->commit("second\n\nwith a body");
  // One commit takes a deletion, a change and a new file together. %s prints the subject without
  // the body.
  EXPECT_EQ(git({"show", "--name-status", "--format=%an %s"}),
            "orvane second\n\nD\tw/p/a.md\nM\tw/p/notes/b.md\nA\tw/q/c.md");
  files.remove("w/q/c.md");
  history->commit("last page of a project");
  // Git trees hold no empty folders, so w/q has to go with its only page.
  EXPECT_EQ(git({"ls-tree", "--name-only", "HEAD", "w/"}), "w/p");

  EXPECT_THAT(story(), ElementsAre("last page of a project", "second", "first"));
  const auto changes = history->log(10, "w/p/a.md");
  ASSERT_EQ(changes.size(), 2u);
  // The log is newest first and has the commits that touched the path: "second" deleted the page,
  // "first" brought it.
  EXPECT_EQ(changes[1].commit, first);
  EXPECT_EQ(history->log(1, "w/p/notes/b.md")[0].summary, "second");
  EXPECT_EQ(history->read(first.substr(0, 10), "w/p/a.md"), "a");
  EXPECT_EQ(history->read("HEAD~1", "w/p/notes/b.md"), "b2");
  // In turn a folder instead of a commit, something that the git program would read as an option,
  // a name that does not exist, and no name.
  for (const char* revision : {"HEAD:w", "--output=x", "none", ""})
    EXPECT_THROW(history->read(revision, "w/p/notes/b.md"), WikiError) << revision;
  EXPECT_THROW(history->read("HEAD", "w/p"), WikiError);
}

TEST_F(HistoryTest, AChangeThatAnotherCommitTookAlongIsNamedByIt) {
  files.write("w/p/a.md", "a");
  files.write("w/p/b.md", "b");
  const auto commit = history->checkpoint("a");
  ASSERT_TRUE(commit);
  // The first checkpoint took both pages, so nothing is left for b.md. The caller still gets the
  // id of the commit that has its change, not nullopt.
  EXPECT_EQ(history->checkpoint("b"), commit);
  files.write("w/p/a.md", "a");
  // The same text was written again, so there is neither a new commit nor an earlier one that took
  // a change along.
  EXPECT_EQ(history->checkpoint("nothing new"), std::nullopt);
  EXPECT_THAT(story(), ElementsAre("a"));
}

TEST_F(HistoryTest, WholeDirectoriesComeAndGo) {
  files.write("w/p/a.md", "a");
  files.write("w/p/b/c.md", "c");
  history->commit("first");
  // Names a folder as changed though it is not. What is named has to be compared with the last
  // commit before it makes a new one.
  history->edits().add("w/p/b");
  EXPECT_EQ(history->commit_edits({}), std::nullopt) << "nothing changed below it";
  files.rename("w/p", "w/q");
  history->commit("move");
  EXPECT_EQ(git({"ls-files"}), "w/q/a.md\nw/q/b/c.md");
  files.remove_tree("w/q/b");
  // The index cannot hold both w/q/b and w/q/b/c.md, so the entries below the old folder have to
  // leave before the file comes in.
  files.write("w/q/b", "a file where a directory was");
  history->commit("replace");
  EXPECT_EQ(git({"ls-files"}), "w/q/a.md\nw/q/b");
  files.remove_tree("w");
  EXPECT_TRUE(history->commit("remove everything"));
  EXPECT_EQ(git({"ls-files"}), "");
}

TEST_F(HistoryTest, LedgersAndUnfinishedChangesStayOut) {
  files.write("w/p/log.md", "## [event]\n");
  files.write("w/p/a.md", "a");
  files.write("w/p/git~1", "a name that git refuses");
  history->commit("first");
  EXPECT_EQ(git({"ls-files"}), "w/p/a.md");
  files.remove("w/p/git~1");
  git({"add", "--all"});
  git({"commit", "-m", "all of it"});
  // The page now lies under another name, as in the middle of a change. The next commit sees that
  // a.md is gone, but must not take the file aside for a new page.
  const std::string aside = files.move_aside("w/p/a.md").value();
  history->commit("second");
  EXPECT_EQ(git({"ls-files"}), "");
  EXPECT_TRUE(files.read("w/p/log.md"));
  files.remove("w/p/log.md");
  files.remove(aside);
}

TEST_F(HistoryTest, PeopleWhoAddEverythingAddNoLedger) {
  files.write("w/p/log-2026-12.md", "## [event]\n");
  files.write("w/p/.orvane-tmp.1", "a page on its way");
  files.write("w/p/a.md", "a");
  // Here the git program chooses the files, not History, and it has to pass over the ledger and
  // the temporary file by itself. The latter stays until the end, when git status must not list it
  // either.
  git({"add", "--all"});
  EXPECT_EQ(git({"ls-files"}), "w/p/a.md");
  // The same name with the text of an ordinary page is committed: the content decides, not the
  // name alone.
  files.write("w/p/log-2026-12.md", "a diary");
  history->commit("first");
  EXPECT_EQ(git({"ls-files"}), "w/p/a.md\nw/p/log-2026-12.md");
}

TEST_F(HistoryTest, WhatSomebodyDidNotCheckOutIsNotDeleted) {
  files.write("w/p/a.md", "a");
  files.write("w/q/b.md", "b");
  history->commit("first");
  // Takes w/q/b.md off the disk but leaves it in the index, marked as not checked out. A commit
  // that took each missing file for a deletion would remove it for everybody.
  git({"sparse-checkout", "set", "w/p"});
  files.write("w/p/a.md", "a2");
  history->commit("second");
  EXPECT_EQ(git({"ls-tree", "-r", "--name-only", "HEAD"}), "w/p/a.md\nw/q/b.md");
}

TEST_F(HistoryTest, AnotherClientsCommitsSurvive) {
  files.write("w/p/a.md", "a");
  history->commit("first");
  // Reported to History but not yet committed when the other client commits, so "second" has to be
  // built on a HEAD and an index that changed in between.
  files.write("w/p/ours.md", "ours");
  files::replace(root / "w/p/theirs.md", "theirs");
  git({"add", "w/p/theirs.md"});
  git({"commit", "-m", "by hand"});
  history->commit("second");
  EXPECT_THAT(story(), ElementsAre("second", "by hand", "first"));
  EXPECT_EQ(git({"ls-files"}), "w/p/a.md\nw/p/ours.md\nw/p/theirs.md");

  // Moves the branch back to "first" and leaves the index as it was. No file on the disk changes
  // and none is reported; just the difference between index and HEAD tells that there is something
  // to commit.
  git({"reset", "--soft", "HEAD~2"});
  EXPECT_TRUE(history->commit("again"));
  EXPECT_EQ(git({"diff", "HEAD~1", "--name-only"}), "w/p/ours.md\nw/p/theirs.md");
}

TEST_F(HistoryTest, CommitsWaitForAnotherClient) {
  files.write("w/p/a.md", "a");
  history->commit("first");
  // `git commit -a`, whose message is being written.
  files::replace(root / ".git/index.lock", "");
  files.write("w/p/b.md", "b");
  EXPECT_EQ(history->checkpoint("second"), std::nullopt);
  EXPECT_THAT(history->health().report().problem.value_or(""), HasSubstr("another git client"));
  // The page is the same as in the last commit, so nothing can get lost and the lock does not
  // matter.
  EXPECT_TRUE(history->keep({"w/p/a.md"}, "nothing to keep"));
  std::filesystem::remove(root / ".git/index.lock");
  // No path is given: b.md is still known from the checkpoint that failed.
  EXPECT_TRUE(history->commit_edits());

  // HEAD now names a commit instead of a branch. What is committed here would be on no branch once
  // somebody checks one out again.
  git({"checkout", "-q", "HEAD~1"});
  files.write("w/p/c.md", "c");
  EXPECT_EQ(history->checkpoint("to no branch"), std::nullopt);
  git({"checkout", "-q", "-"});
  EXPECT_TRUE(history->commit_edits());
  EXPECT_EQ(history->health().report().problem, std::nullopt);
  EXPECT_EQ(git({"ls-files"}), "w/p/a.md\nw/p/b.md\nw/p/c.md");
}

TEST_F(HistoryTest, WhatAPersonWroteIsKeptBeforeItGoes) {
  files.write("w/p/a.md", "a");
  history->checkpoint("first");
  files::replace(root / "w/p/a.md", "words");
  files::replace(root / "w/p/other.md", "more words");
  // Commits the named files alone, and only if their text is in no commit yet. A missing one is
  // passed over, and other.md, which changed as well, waits for a later commit.
  EXPECT_TRUE(history->keep({"w/p/a.md", "w/p/missing.md"}, "before writing"));
  EXPECT_EQ(git({"show", "--name-only", "--format=%s"}), "before writing\n\nw/p/a.md");

  files::replace(root / "w/p/a.md", "staged by hand");
  // Index and disk now agree, so a comparison of these two would find nothing to keep. Only HEAD
  // shows that the text is in no commit.
  git({"add", "w/p/a.md"});
  EXPECT_TRUE(history->keep({"w/p/a.md"}, "before writing again"));
  EXPECT_EQ(history->read("HEAD", "w/p/a.md"), "staged by hand");
  EXPECT_TRUE(history->commit("the rest"));
}

TEST_F(HistoryTest, AMergeByHandIsLeftAlone) {
  // Not a .md file, as two changes to the same line of a page merge without a conflict, which
  // another test below relies on.
  files.write("w/p/a.txt", "a");
  history->commit("first");
  git({"checkout", "-q", "-b", "other"});
  files.write("w/p/a.txt", "other");
  history->commit("other");
  git({"checkout", "-q", "-"});
  files.write("w/p/a.txt", "ours");
  history->commit("ours");
  // Not by git(), which expects status 0: a merge that stops at a conflict returns 1.
  EXPECT_EQ(
      run_program({"git", "-C", root, "-c", "user.name=a", "-c", "user.email=a", "merge", "other"})
          .status,
      1);
  // Tells History of the file with the conflict markers. It must refuse the whole commit, or the
  // markers would become the page and the merge would count as done.
  files.report("w/p/a.txt");
  EXPECT_THROW(history->commit("markers"), WikiError);
  git({"merge", "--abort"});
  files.write("w/p/a.txt", "later");
  EXPECT_TRUE(history->commit("later"));
}

// Else git finds another branch than it began with, and leaves half a merge.
TEST_F(HistoryTest, CommitsWaitWhileSomebodyPulls) {
  files.write("w/p/a.md", "a");
  history->commit("first");
  // The ext transport runs a command as the other side. This one says nothing for two seconds,
  // which keeps the pull at work, and then the pull fails.
  git({"remote", "add", "origin", "ext::sleep 2"});
  std::jthread pull([&] { run_program({"git", "-C", root, "-c", "protocol.ext.allow=always", "pull", "origin", "main"}); });
  while (!is_git_pulling(root)) std::this_thread::yield();
  files.write("w/p/a.md", "b");
  EXPECT_THROW(history->commit("second"), WikiError);
  // The pull has to end first, as the next commit is expected to succeed.
  pull.join();
  EXPECT_TRUE(history->commit("third"));
}

TEST_F(HistoryTest, WhatAKilledRunLeftIsMended) {
  files.write("w/p/a.md", "a");
  EXPECT_TRUE(history->commit_left_changes());
  files.write("w/p/b.md", "b");
  // The trace of a commit that was cut off, with its locks half written and an empty HEAD. After a
  // restart all this is put right, whereas in CommitsWaitForAnotherClient, without this file, a
  // lock is respected.
  files::replace(root / ".git/orvane.committing", "");
  files::replace(root / ".git/index.lock", "half");
  files::replace(root / ".git/refs/heads/master.lock", "half");
  files::replace(root / ".git/HEAD", "");
  restart();
  EXPECT_TRUE(history->commit_left_changes());
  // The call before took everything, so a second start in a row makes no commit.
  EXPECT_EQ(history->commit_left_changes(), std::nullopt);
  EXPECT_THAT(story(),
              ElementsAre("changes from before this start",
                          "upgrade baseline: existing wiki tree before recovery checkpoints"));
}

TEST_F(HistoryTest, ADamagedIndexIsMadeAnew) {
  files.write("w/p/a.md", "a");
  history->commit("first");
  // Begins like a real index, with the right signature, so that the damage shows only when the
  // rest is read.
  files::replace(root / ".git/index", "DIRC and rubbish");
  restart();
  // The index is rebuilt from the last commit. As the disk agrees with it, there is nothing to
  // commit.
  EXPECT_EQ(history->commit("nothing lost"), std::nullopt);
  EXPECT_EQ(git({"ls-files"}), "w/p/a.md");

  files::replace(root / "w/p/b.md", "b");
  git({"add", "--all"});
  const std::string blob = git({"rev-parse", ":w/p/b.md"});
  // A loose object lies in a folder named by the first two digits of its id, under the remaining
  // digits. The index now names a blob that does not exist, so the commit has to write it again
  // from the disk; fsck would find a tree without it.
  std::filesystem::remove(root / ".git/objects" / blob.substr(0, 2) / blob.substr(2));
  EXPECT_TRUE(history->commit("second"));
}

// As a power cut or a full disk leaves them. The library alone would never come back from one.
TEST_F(HistoryTest, AnObjectThatIsCutShortIsAnError) {
  files.write("w/p/a.md", "a");
  history->commit("first");
  // The last commit, its top folder and a folder further down are read at different steps, so each
  // is damaged in turn.
  for (const char* name : {"HEAD^{commit}", "HEAD^{tree}", "HEAD:w/p"}) {
    const std::string id = git({"rev-parse", name});
    const std::filesystem::path object = root / ".git/objects" / id.substr(0, 2) / id.substr(2);
    const std::string whole = files::read(object);
    files::replace(object, whole.substr(0, whole.size() / 2));
    // A new History holds nothing in memory from before, so it has to read the damaged object.
    restart();
    // The text differs in each round, else the later rounds would have nothing to commit.
    files.write("w/p/b.md", name);
    EXPECT_EQ(history->checkpoint("not now"), std::nullopt) << name;
    EXPECT_TRUE(history->health().report("").problem) << name;
    files::replace(object, whole);
    restart();
    // Another History was there when the page was written, so the new one is told again.
    files.report("w/p/b.md");
    EXPECT_TRUE(history->checkpoint("goes on")) << name;
  }
}

TEST_F(HistoryTest, WhatCannotBeReadHoldsUpNoOther) {
  files.write("w/p/a.md", "a");
  files.write("w/p/closed/b.md", "b");
  history->commit("first");
  std::filesystem::create_symlink("nowhere", root / "w/p/link.md");
  std::filesystem::create_symlink("nowhere", root / "w/p/.#a.md");  // Emacs has unsaved changes
  std::filesystem::create_directories(root / "w/p/clone/.git");
  files::replace(root / "w/p/.obsidian/workspace.json", "{}");
  files::replace(root / "w/p/.git\u200c", "git, for some systems");
  // A path that only relative steps reach.
  const std::string name(250, 'n');
  const auto home = std::filesystem::current_path();
  std::filesystem::current_path(root / "w");
  for (int i = 0; i < 17; ++i) {
    std::filesystem::create_directory(name);
    std::filesystem::current_path(name);
  }
  files::replace("deep.md", "too deep");
  // The working directory belongs to the whole process, so it is set back before other code uses
  // it.
  std::filesystem::current_path(home);
  // b.md is in a commit but can no longer be reached. It must stay there, since what cannot be
  // looked at is not known to be deleted.
  std::filesystem::permissions(root / "w/p/closed", std::filesystem::perms::none);

  files.write("w/q/c.md", "c");
  EXPECT_TRUE(history->commit("second"));
  EXPECT_EQ(git({"ls-files"}), "w/p/a.md\nw/p/closed/b.md\nw/q/c.md");
  std::vector<std::string> left_out;
  for (const auto& [path, reason] : history->health().report("w/p").left_out)
    left_out.push_back(path + ": " + reason);
  // Nothing is closed to root.
  if (::geteuid() != 0) {
    EXPECT_THAT(left_out, Contains("w/p/closed: Permission denied"));
  }
  EXPECT_THAT(left_out, Contains("w/p/link.md: a symbolic link"));
  EXPECT_THAT(left_out, Contains("w/p/clone: a git repository of its own"));
  EXPECT_THAT(left_out, Contains(HasSubstr("w/p/.git\u200c: ")));
  // A prefix of text, not a folder: it finds the one entry for the long path of n's.
  EXPECT_THAT(history->health().report("w/n").left_out, SizeIs(1));

  std::filesystem::permissions(root / "w/p/closed", std::filesystem::perms::owner_all);
  // The files that are left out move along, so no entry may stay behind under the old name, though
  // none of them was ever in a commit.
  files.move_into("w/p", "w/moved");
  history->commit_reported("move");
  EXPECT_THAT(history->health().report("w/p").left_out, IsEmpty());
  files.move_into("w/moved", "w/p");
  history->commit("and back");
  for (const char* path : {"link.md", ".#a.md", "clone", ".obsidian", ".git\u200c"})
    std::filesystem::remove_all(root / "w/p" / path);
  std::filesystem::remove_all(root / "w" / name);
  // None of the removed files was in a commit, so there is nothing to commit. Still, this look at
  // all files drops their entries, as the next line checks.
  EXPECT_EQ(history->commit("nothing"), std::nullopt);
  EXPECT_THAT(history->health().report().left_out, IsEmpty());
}

TEST_F(HistoryTest, AFolderWithoutItsHistoryGetsNoNewOne) {
  files.write("w/p/a.md", "a");
  history->commit("first");
  const std::filesystem::path away = directory.path() / "unmounted";
  std::filesystem::rename(root, away);
  // An empty folder, as a mount point looks while its disk is away.
  std::filesystem::create_directory(root);
  restart();
  files::replace(root / "w/p/b.md", "b");
  files.report("w/p/b.md");
  EXPECT_EQ(history->checkpoint("over it"), std::nullopt);
  // A repository made here would begin without any of the earlier commits, and the real one would
  // be hidden or in conflict with it later.
  EXPECT_FALSE(std::filesystem::exists(root / ".git"));
  EXPECT_THAT(history->health().report().problem.value_or(""), HasSubstr("If its disk"));

  // A folder cannot be renamed onto one that has files in it.
  std::filesystem::remove_all(root);
  std::filesystem::rename(away, root);
  files.write("w/p/c.md", "c");
  EXPECT_TRUE(history->checkpoint("goes on"));
}

TEST_F(HistoryTest, AHistoryThatSomebodyWroteAnewGoesOn) {
  files.write("w/p/a.md", "a secret");
  history->commit("first");
  files.write("w/p/a.md", "a");
  history->commit("second");
  // commit-tree without a parent makes a first commit from the present files, so the branch no
  // longer leads to the two commits before.
  git({"update-ref", "HEAD", git({"commit-tree", "HEAD^{tree}", "-m", "without the secret"})});
  git({"reflog", "expire", "--expire=now", "--all"});
  // Once the reflog has let go of them, this deletes the old commits from the disk. A History that
  // still relied on one of their ids could not go on.
  git({"gc", "--quiet", "--prune=now"});
  restart();
  files.write("w/p/a.md", "a2");
  history->commit("third");
  EXPECT_THAT(story(), ElementsAre("third", "without the secret"));
}

TEST_F(HistoryTest, NeitherHowAPageWasMadeNorAReportIsAConflict) {
  std::string trust = "model_generated", text = "0123456789ab";
  const auto page = [&](const char* time, const char* first, const char* last) {
    return fmt::format(
        "---\ngenerated:\n  by: us\n  at: \"{}\"\n  trust: {}\n  text: {}\n---\n{}\n1\n2\n3\n{}", time,
        trust, text, first, last);
  };
  files.write("w/p/a.md", page("2026-01-01T00:00:00Z", "a", "b"));
  history->commit("first");
  git({"checkout", "-q", "-b", "other"});
  trust = "tool_result";
  text = "aaaaaaaaaaaa";
  files.write("w/p/a.md", page("2026-01-03T00:00:00Z", "other", "b"));
  // Both branches add this file with different text, which git alone would call a conflict.
  files.write("w/p/_lint/report.md", "as another server sees it");
  history->commit("other");
  git({"checkout", "-q", "-"});
  trust = "model_generated";
  text = "bbbbbbbbbbbb";
  files.write("w/p/a.md", page("2026-01-02T00:00:00Z", "a", "ours"));
  files.write("w/p/_lint/report.md", "a report");
  history->commit("ours");
  git({"merge", "-q", "other", "-m", "merged"});
  trust = "tool_result";
  text = "merged";
  // The later time wins, here that of the other branch, and trust is also as there. The value of
  // text fits neither side any more and becomes "merged", while the body has the changes of both.
  EXPECT_EQ(files.read("w/p/a.md"), page("2026-01-03T00:00:00Z", "other", "ours"));
  EXPECT_EQ(files.read("w/p/_lint/report.md"), "a report");
}

TEST_F(HistoryTest, APageThatTwoMachinesChangedHasBothTexts) {
  files.write("w/p/a.md", "---\ntitle: a\n---\nsame\nfirst\n");
  history->commit("first");
  git({"checkout", "-q", "-b", "other"});
  files.write("w/p/a.md", "---\ntitle: other\n---\nsame\ntheirs\n");
  history->commit("other");
  git({"checkout", "-q", "-"});
  files.write("w/p/a.md", "---\ntitle: b\n---\nsame\nours\n");
  history->commit("ours");
  git({"merge", "-q", "other", "-m", "merged"});
  // Both sides changed the title and the last line. The body keeps both lines, ours first, but the
  // title is ours alone.
  EXPECT_EQ(files.read("w/p/a.md"), "---\ntitle: b\n---\nsame\nours\ntheirs\n");
}

TEST_F(HistoryTest, TellsWhatSomebodyDeletedFromWhatIsMissing) {
  const History::Paths all = {"w/p/a.md", "w/p/b.md", "w/p/c.md", "w/p/d.md", "w/p/e.md"};
  for (const std::string& file : all) files.write(file, file);
  history->commit("first");
  git({"rm", "-q", "w/p/a.md"});
  git({"commit", "-q", "-m", "wrong"});
  files.remove("w/p/b.md");
  history->commit("memory_delete_page: b.md");
  files.remove("w/p/c.md");
  history->commit("edits by hand");
  files.remove("w/p/e.md");
  history->commit("merge-project w/p -> w/q");
  std::filesystem::remove(root / "w/p/d.md");
  // a.md went in a person's own commit, b.md and e.md in commits of History whose messages tell of
  // a deletion or a merged project. "edits by hand" tells nothing of the kind, and d.md went in no
  // commit, so these two count as missing.
  EXPECT_THAT(history->deleted_on_purpose(all), ElementsAre("w/p/a.md", "w/p/b.md", "w/p/e.md"));
  history->commit("for git");
}

// Whoever shares the wiki could run commands on the machines of all others.
TEST_F(HistoryTest, NoWordOfAPageIsACommandWhenItIsMerged) {
  const auto page = [](const std::string& time, const char* first, const char* last) {
    // The line with the time stands twice, in the text of the title and below generated, so a
    // merge that looks for it anywhere in the page meets it in both places.
    return "---\ntitle: |-\n  Deploy\n" + time + "\ngenerated:\n" + time + "\n---\n" + first +
           "\n1\n2\n3\n" + last;
  };
  const std::string honest = "  at: \"2026-01-01T00:00:00Z\"";
  // In GNU sed "e" runs a command. If the merge put this line into a script, "touch ran" would
  // leave a file behind, which is what the test looks for.
  const std::string hostile = "  at: ~|;1e touch ran;#";
  files.write("w/p/a.md", page(honest, "a", "b"));
  history->commit("first");
  git({"checkout", "-q", "-b", "other"});
  files.write("w/p/a.md", page(hostile, "other", "b"));
  history->commit("other");
  git({"checkout", "-q", "-"});
  files.write("w/p/a.md", page(honest, "a", "ours"));
  history->commit("ours");
  git({"merge", "-q", "other", "-m", "merged"});
  EXPECT_FALSE(std::filesystem::exists(root / "ran"));
  EXPECT_EQ(files.read("w/p/a.md"), page(hostile, "other", "ours"));
}

// Where to write the index takes long, others see commits a moment later.
TEST_F(HistoryTest, CommitsOfALargeWikiWaitForItsIndex) {
  std::filesystem::create_directories(root / "w/p/1");
  // So many entries that checkpoint() does not write the index each time. Its commits then wait,
  // known to History but not yet to git.
  for (int i = 0; i < 5000; ++i) std::ofstream(root / fmt::format("w/p/1/{}.md", i)) << "a";
  history->commit("first");
  const auto write = [&](const std::string& file, const std::string& text) {
    files.write(file, text);
    return history->checkpoint("wrote " + text).value();
  };

  const std::string second = write("w/p/1/1.md", "b");
  write("w/p/new.md", "c");
  EXPECT_THAT(story(), ElementsAre("wrote c", "wrote b", "first"));
  EXPECT_EQ(history->log(1, "w/p/1/1.md")[0].commit, second);
  EXPECT_EQ(git({"log", "--format=%s"}), "first");
  // Index and branch have to stay behind together. If the branch alone moved on, the old index
  // would look like a staged change back to the old text.
  EXPECT_EQ(git({"diff", "--cached", "--name-only"}), "") << "a commit now would take it back";
  history->show();
  EXPECT_EQ(git({"log", "--format=%s"}), "wrote c\nwrote b\nfirst");
  EXPECT_EQ(git({"status", "--porcelain"}), "");

  // Somebody commits meanwhile, and another run of the server shows what waited.
  const std::string third = write("w/p/1/1.md", "d");
  files::replace(root / "w/p/hers.md", "hers");
  git({"add", "w/p/hers.md"});
  git({"commit", "-q", "-m", "hers"});
  write("w/p/new.md", "e");
  // A second History, which did not make the waiting commits, has to find them and join them with
  // the commit made by hand.
  History(files).show();
  EXPECT_EQ(git({"status", "--porcelain"}), "");
  // The two outputs, "hers" and "e", are put together, so one comparison shows that neither side
  // was lost.
  EXPECT_EQ(git({"show", "HEAD:w/p/hers.md"}) + git({"show", "HEAD:w/p/new.md"}), "herse");
  // The merge base is third itself when HEAD descends from it, so a commit whose id was handed out
  // keeps that id.
  EXPECT_EQ(git({"merge-base", "HEAD", third}), third);

  // Somebody takes the latest commit out of the history.
  write("w/p/new.md", "f");
  // The waiting commit was built on this one. After the amend, show() has to bring the new text
  // without making the replaced commit part of the branch again.
  const std::string unwanted = git({"rev-parse", "HEAD"});
  git({"commit", "-q", "--amend", "-m", "better"});
  history->show();
  EXPECT_EQ(git({"show", "HEAD:w/p/new.md"}), "f");
  EXPECT_EQ(git({"branch", "--contains", unwanted}), "");
}

TEST_F(HistoryTest, TheRepositoryMustLieInTheWiki) {
  const auto failure = [&] {
    try {
      history->commit("refused");
    } catch (const WikiError& error) {
      return std::string(error.what());
    }
    return std::string("no failure");
  };
  // Reported once, before all the refusals. The last line of the test shows that none of them used
  // the report up.
  files.write("w/p/a.md", "a");
  // Git looks for further objects in the directories that this file lists, which may lie anywhere
  // on the disk.
  const std::filesystem::path alternates = root / ".git/objects/info/alternates";
  files::replace(alternates, "");
  EXPECT_THAT(failure(), HasSubstr("must not redirect outside its in-root .git directory"));
  std::filesystem::remove(alternates);

  // Points to the parent of the wiki, so git would take files from outside the root.
  git({"config", "core.worktree", directory.path()});
  EXPECT_THAT(failure(), HasSubstr("wiki repository working directory escapes the wiki root"));
  git({"config", "--unset", "core.worktree"});

  std::filesystem::rename(root / ".git", directory.path() / "git");
  std::filesystem::create_directory_symlink(directory.path() / "git", root / ".git");
  EXPECT_THAT(failure(),
              HasSubstr("wiki repository metadata must be an in-root ordinary directory"));
  std::filesystem::remove(root / ".git");
  std::filesystem::rename(directory.path() / "git", root / ".git");
  EXPECT_TRUE(history->commit("nothing reported was lost"));
}

TEST_F(HistoryTest, AnotherAccountsRepositoryIsRefused) {
  if (::geteuid() != 0) GTEST_SKIP() << "only root can give files away";
  files.write("w/p/a.md", "a");
  for (const char* format : {"0", "1"}) {
    git({"config", "core.repositoryformatversion", format});
    for (const auto& path : {root, root / ".git"})
      ASSERT_EQ(::chown(path.c_str(), 12345, 12345), 0);
    restart();
    EXPECT_THROW(history->commit("refused"), WikiError);
    // Given back before the next round and before the destructor, since the git program also
    // refuses a repository of another account.
    for (const auto& path : {root, root / ".git"}) ASSERT_EQ(::chown(path.c_str(), 0, 0), 0);
  }
  EXPECT_TRUE(history->commit("accepted"));
}

TEST_F(HistoryTest, TheGitProgramHelpsOutWithNewerFormats) {
  files.write("w/p/a.md", "a");
  history->commit("first");
  git({"config", "core.repositoryformatversion", "1"});
  // In format 1 a client has to refuse a repository with an extension that it does not know, so
  // whoever lacks this one cannot open it.
  git({"config", "extensions.worktreeConfig", "true"});
  restart();
  EXPECT_EQ(history->read("HEAD", "w/p/a.md"), "a");
  EXPECT_THROW(history->read("HEAD", "w/p/none.md"), WikiError);
  EXPECT_THROW(history->read("--help", "w/p/a.md"), WikiError);
  // In git's path patterns [1] matches the single character 1, so this name would mean b1.md
  // unless it is taken literally.
  files.write("w/p/b[1].md", "b");
  files.write("w/p/log.md", "## [event]\n");
  // As a message this must not turn into an option: the story below still has "first" under it,
  // and not one commit replaced by another.
  const std::string id = history->commit("--amend").value();
  EXPECT_EQ(git({"rev-parse", "HEAD"}), id);
  EXPECT_EQ(git({"ls-files"}), "w/p/a.md\nw/p/b[1].md");
  EXPECT_THAT(story(), ElementsAre("--amend", "first"));
  EXPECT_EQ(history->log(5, "w/p/b[1].md").size(), 1u);
  files.remove("w/p/log.md");
  // The removed file was a ledger and in no commit, so its end is no change either.
  EXPECT_EQ(history->commit("nothing"), std::nullopt);
}

}  // namespace
}  // namespace orvane::wiki
