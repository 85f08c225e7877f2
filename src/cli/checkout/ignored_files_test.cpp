/*
 * Builds a small repository with libgit2 and checks that ignore rules hide only what was not
 * committed, both with the full list and with a question about a single path.
 */
#include "cli/checkout/ignored_files.h"

#include <gtest/gtest.h>

#include "base/files.h"
#include "base/test_directory.h"
#include "wiki/git.h"

namespace orvane::cli {
namespace {

namespace git = wiki::git;

TEST(IgnoredFilesTest, WhatCameWithTheRepositoryIsNotIgnored) {
  const TestDirectory checkout;
  files::replace(checkout.path() / ".gitignore", "*.db\n/linked\n/own\n");
  // The link matches /linked in .gitignore but gets into the index below, so neither it nor
  // linked/a.db may count as ignored.
  std::filesystem::create_directory_symlink("fixtures", checkout.path() / "linked");
  for (const char* file : {"committed.db", "new.db", "own/a.db", "fixtures/a.db", "README.md"})
    files::replace(checkout.path() / file, "");
  git::start_library();
  const auto repository = git::make<git::Repository>(git_repository_init, checkout.path().c_str(), 0u);
  const auto index = git::make<git::Index>(git_repository_index, repository.get());
  // Adding by path works even where .gitignore matches, which makes these two the exceptions.
  for (const char* path : {"linked", "committed.db"}) git::check(git_index_add_bypath(index.get(), path));
  git::check(git_index_write(index.get()));

  const IgnoredFiles ignored(checkout.path());
  // Each call builds a new object, to go through the branch for `only`.
  const auto is_ignored = [&](const char* path) { return IgnoredFiles(checkout.path(), path).cover(path); };
  for (const char* path : {"new.db", "own/a.db", "own/"}) EXPECT_TRUE(ignored.cover(path) && is_ignored(path)) << path;
  for (const char* path : {"committed.db", "linked/a.db", "linked/", "README.md"})
    EXPECT_FALSE(ignored.cover(path) || is_ignored(path)) << path;
}

}  // namespace
}  // namespace orvane::cli
