/*
 * Compares StrangersGit with plain git, which is run through a shell in the same checkout. The
 * first test makes one repository, derives many kinds of checkout from it, changes some files in
 * each and expects equal status and log. The second sets the user's rule for an address against
 * the repository's rule. Everything happens in a folder that is also the shell's home, so the
 * settings of whoever runs the tests play no part in the scripts.
 */
#include "cli/checkout/strangers_repository.h"

#include <cstdlib>
#include <gtest/gtest.h>

#include "base/test_directory.h"

namespace orvane::cli {
namespace {

struct StrangersRepositoryTest : testing::Test {
  const TestDirectory directory;

  // With -e the shell stops at the first command that fails, and the status shows it. Git refuses
  // to commit without a name and to clone a submodule from a file address unless told otherwise,
  // hence the variables.
  std::string run(const std::string& script, const std::filesystem::path& place) const {
    const Finished shell =
        run_program({"sh", "-ec", script}, {.changes = {"HOME=" + directory.path().string(), "GIT_CONFIG_NOSYSTEM=1",
                                                        "GIT_AUTHOR_NAME=a", "GIT_AUTHOR_EMAIL=a", "GIT_COMMITTER_NAME=a",
                                                        "GIT_COMMITTER_EMAIL=a", "GIT_ALLOW_PROTOCOL=file"},
                                            .directory = place});
    EXPECT_EQ(shell.status, 0) << script << "\n" << shell.errors;
    return shell.output;
  }
};

// What plain git says of each kind of checkout is what people know.
TEST_F(StrangersRepositoryTest, SaysWhatGitSays) {
  // Three commits give the shallow clone of depth 2 something to leave out, and allowFilter lets
  // the clones with --filter work.
  run(R"(git init -q -b main full; cd full; git config uploadpack.allowFilter true; mkdir -p a/b c
         for i in 1 2 3; do echo $i | tee a/x > a/b/y; echo $i > c/z; printf '*.log\n' > .gitignore
         git add .; git commit -qm "change $i"; done; git branch side)", directory.path());
  // Each script must leave a checkout named kind. They call on different parts: a detached HEAD,
  // the list of a shallow history, the object format, the shared index, file modes that don't
  // count, and a working tree whose HEAD lies apart from its branches.
  const char* const kinds[] = {
      "cp -r full kind",
      "cp -r full kind; cd kind; git pack-refs --all; git checkout -q --detach HEAD^",
      "git clone -q --depth 2 file://$PWD/full kind",
      "git clone -q --filter=blob:none file://$PWD/full kind",
      "git clone -q --filter=tree:0 file://$PWD/full kind",
      "git init -q --object-format=sha256 kind; cd kind; mkdir a; echo 1 > a/x; git add .; git commit -qm first",
      "git init -q kind; mkdir kind/a",
      "cp -r full kind; cd kind; git update-index --split-index; echo 5 > c/z; git add .",
      "cp -r full kind; cd kind; git sparse-checkout set --cone --sparse-index a",
      "cp -r full kind; cd kind; git config core.autocrlf true; rm a/x; git checkout -q a/x; touch -d yesterday a/x",
      "cp -r full kind; cd kind; git config core.fileMode false; chmod +x a/b/y",
      "git -C full worktree add -q ../kind side",
      "git init -q outer; cd outer; git submodule --quiet add file://$PWD/../full sub; ln -s outer/sub ../kind",
  };
  for (const std::string kind : kinds) {
    run(kind, directory.path());
    // The last kind is a link to a submodule, so the real path is taken.
    const auto place = std::filesystem::canonical(directory.path() / "kind");
    // This makes a change, a new folder and, where .gitignore lists it, an ignored file.
    run("mkdir -p a new; echo more >> a/x; echo 1 > new/file; echo 1 > a.log", place);
    const auto repository = find_repository(place);
    ASSERT_TRUE(repository) << kind;
    const StrangersGit git(*repository);
    // The copied config names no upstream, so StrangersGit can't tell these two lines, and they
    // are taken out of git's answer.
    const std::string status = "git status --porcelain=v2 --branch --ignore-submodules=dirty | grep -vE '^# branch.(upstream|ab)'";
    EXPECT_EQ(git.ask({"status", "--porcelain=v2", "--branch", "--ignore-submodules=dirty"}).output, run(status, place)) << kind;
    // In a repository without commits git log fails; both outputs are then empty and still equal.
    EXPECT_EQ(git.ask({"log", "--format=%H %B"}).output, run("git log --format='%H %B' || true", place)) << kind;
    run("rm -rf kind outer; git -C full worktree prune", directory.path());
  }
}

TEST_F(StrangersRepositoryTest, TheOriginGoesByItsUsersOwnSettings) {
  // Both settings rewrite "hub:", and the repository's own must have no effect.
  run(R"(git init -q shop; cd shop; git remote add origin hub:acme/shop
         git config --global url.git@github.com:.insteadOf hub:; git config url.ssh://theirs/.insteadOf hub:)", directory.path());
  ::setenv("GIT_CONFIG_GLOBAL", (directory.path() / ".gitconfig").c_str(), 1);
  // origin_of doesn't get the home folder that run sets, so the variable above leads its git to
  // the same settings.
  EXPECT_EQ(origin_of(*find_repository(directory.path() / "shop")), "git@github.com:acme/shop");
  ::unsetenv("GIT_CONFIG_GLOBAL");
}

}  // namespace
}  // namespace orvane::cli
