/*
 * Answers two questions about a git checkout: which files changed, and which source files no
 * longer match the commit that a page recorded for them. For the first, a revision or range is
 * resolved to trees, git diffs them with each other or with the working files, and the paths are
 * gathered sorted and without duplicates. For the second, one object holds the open repository and
 * remembers trees and file contents while all pages are gone through. Git's objects are kept in
 * owning handles, so they are freed on exceptions too.
 */
#include "wiki/checkout_diff.h"

#include <algorithm>
#include <map>
#include <set>
#include <tuple>

#include "base/text.h"
#include "wiki/git.h"

namespace orvane::checkout_diff {
namespace {

namespace fs = std::filesystem;
namespace git = wiki::git;

git::Repository open(const fs::path& directory) {
  return git::open_checkout(directory, GIT_REPOSITORY_OPEN_CROSS_FS);
}

// Follows a commit or a tag down to its tree. The release hands the ownership over to the returned
// handle, so the object is freed once.
git::Tree tree_of(const git_object* object) {
  return git::Tree(reinterpret_cast<git_tree*>(
      git::make<git::Object>(git_object_peel, object, GIT_OBJECT_TREE).release()));
}

// Null where there is none, such as before the first commit.
git::Tree head_tree(git_repository* repository) {
  git_object* found = nullptr;
  if (git_revparse_single(&found, repository, "HEAD^{tree}") != 0) return nullptr;
  return git::Tree(reinterpret_cast<git_tree*>(found));
}

// --- Changed files -------------------------------------------------------------------------------

using Paths = std::set<std::string>;

Paths paths_of(const git::Diff& diff) {
  Paths paths;
  for (std::size_t i = 0; i < git_diff_num_deltas(diff.get()); ++i) {
    const git_diff_delta* const change = git_diff_get_delta(diff.get(), i);
    // Both sides are taken, so a delta with two different names yields two paths; where they are
    // equal the set keeps one.
    for (const char* path : {change->old_file.path, change->new_file.path})
      if (path) paths.emplace(path);
  }
  return paths;
}

Paths between(git_repository* repository, git_tree* before, git_tree* after) {
  return paths_of(git::make<git::Diff>(git_diff_tree_to_tree, repository, before, after, nullptr));
}

// Counts staged and unstaged changes alike, but no untracked files, which git leaves out by
// default. A bare repository has no working files, so its last commit stands in for them.
Paths since(git_repository* repository, git_tree* before) {
  if (git_repository_is_bare(repository))
    return between(repository, before, head_tree(repository).get());
  return paths_of(
      git::make<git::Diff>(git_diff_tree_to_workdir_with_index, repository, before, nullptr));
}

Paths of_last_commit(git_repository* repository) {
  const auto id = git::head(repository);
  if (!id) return {};
  const auto commit = git::make<git::Commit>(git_commit_lookup, repository, &*id);
  // The first commit has no parent to compare with, so nothing is reported for it. A merge is
  // compared with its first parent only.
  if (git_commit_parentcount(commit.get()) == 0) return {};
  const auto parent = git::make<git::Commit>(git_commit_parent, commit.get(), 0u);
  return between(repository, git::make<git::Tree>(git_commit_tree, parent.get()).get(),
                 git::make<git::Tree>(git_commit_tree, commit.get()).get());
}

struct Range {
  git::Tree from;
  git::Tree to;  // null: the files as they are
};

Range resolve(git_repository* repository, const std::string& revision) {
  // A single revision such as "main" is compared with the files as they are, while "v1..v2"
  // compares two trees.
  if (revision.find("..") == revision.npos)
    return {
        tree_of(git::make<git::Object>(git_revparse_single, repository, revision.c_str()).get()),
        nullptr};
  git_revspec spec{};
  git::check(git_revparse(&spec, repository, revision.c_str()));
  // Owned before anything can throw, so that a range with one end missing still frees the other.
  const git::Object from(spec.from), to(spec.to);
  if (!from) throw std::runtime_error("missing range start");
  if (!to) throw std::runtime_error("missing range end");
  // Two dots end here. With three, as in "main...topic", the start is where the two parted, so
  // what main got since then doesn't show up as a change.
  if (!(spec.flags & GIT_REVSPEC_MERGE_BASE)) return {tree_of(from.get()), tree_of(to.get())};
  const auto commit = [](const git::Object& object) {
    // A merge base is sought between commits, and an annotated tag has an id of its own, so both
    // ends are peeled first.
    return git::make<git::Object>(git_object_peel, object.get(), GIT_OBJECT_COMMIT);
  };
  git_oid base;
  git::check(git_merge_base(&base, repository, git_object_id(commit(from).get()),
                            git_object_id(commit(to).get())));
  const auto fork = git::make<git::Commit>(git_commit_lookup, repository, &base);
  return {git::make<git::Tree>(git_commit_tree, fork.get()), tree_of(to.get())};
}

Range range_of(git_repository* repository, const std::string& base) {
  const std::string revision(text::trim(base));
  if (revision.empty()) throw InvalidRevision(base, "revision must not be empty");
  try {
    return resolve(repository, revision);
  } catch (const std::exception& error) {
    // Whatever goes wrong while resolving, in git or in the checks on the range, reaches the
    // caller as the one exception type, with the trimmed revision.
    throw InvalidRevision(revision, error.what());
  }
}

// --- Drift ---------------------------------------------------------------------------------------

using Content = std::optional<git_oid>;

Content content_in(git_tree* tree, const std::string& path) {
  git_tree_entry* found = nullptr;
  // No tree, no such path and a path that is no file, such as a folder or a submodule, all give
  // nothing.
  if (!tree || git_tree_entry_bypath(&found, tree, path.c_str()) != 0) return std::nullopt;
  // The entry belongs to us and is freed on return; the id is copied out before that.
  const git::TreeEntry entry(found);
  if (git_tree_entry_type(found) != GIT_OBJECT_BLOB) return std::nullopt;
  return *git_tree_entry_id(found);
}

// Looks up each commit and each path once, so a file that many pages describe is hashed once and
// all of them are judged by the same content.
class Checkout {
 public:
  explicit Checkout(const fs::path& directory)
      : repository_(open(directory)), head_(head_tree(repository_.get())) {
    if (const char* root = git_repository_workdir(repository_.get())) root_ = root;
    git_index* index = nullptr;
    // Without an index the checkout still works, but then no file counts as missing from the
    // working folder alone.
    if (git_repository_index(&index, repository_.get()) == 0) index_.reset(index);
  }

  // Nothing when it is as it was, or nobody can tell.
  std::optional<Drift> drift_of(const PageSource& source) {
    const git_tree* const recorded = tree_at(source.commit);
    if (!recorded) return std::nullopt;
    auto [known, is_new] = files_.try_emplace(source.path);
    if (is_new) known->second = content_now(source.path);
    // Comes before the comparison: a file that is gone is missing, whatever the recorded commit
    // had. One that exists now but wasn't in that commit is modified.
    if (!known->second) return Drift::missing;
    const Content then = content_in(const_cast<git_tree*>(recorded), source.path);
    if (then && git_oid_equal(&*then, &*known->second)) return std::nullopt;
    return Drift::modified;
  }

 private:
  git_tree* tree_at(const std::string& commit) {
    // The empty entry is made before the lookup, so a commit that can't be found is remembered as
    // null and not sought again.
    auto [known, is_new] = trees_.try_emplace(commit);
    if (!is_new) return known->second.get();
    git_oid id;
    git_object* object = nullptr;
    // The recorded id may be shortened: "a1b2c3d" is looked up by its seven digits. One that is
    // ambiguous, unknown or not hexadecimal leaves the entry null, which drift_of takes as no
    // drift.
    if (git_oid_fromstrn(&id, commit.data(), commit.size()) != 0 ||
        git_object_lookup_prefix(&object, repository_.get(), &id, commit.size(), GIT_OBJECT_ANY) !=
            0)
      return nullptr;
    const git::Object found(object);
    git_object* tree = nullptr;
    if (git_object_peel(&tree, found.get(), GIT_OBJECT_TREE) == 0)
      known->second.reset(reinterpret_cast<git_tree*>(tree));
    return known->second.get();
  }

  // Of the file as git would store it now; nothing when it is gone. What lies behind a link, or
  // can't be read, counts as it was committed.
  Content content_now(const std::string& path) const {
    if (!root_.empty()) {
      const fs::path file = root_ / path;
      std::error_code error;
      // Doesn't follow a link, so a link is neither regular nor gone and falls through to the
      // committed content.
      const fs::file_type type = fs::symlink_status(file, error).type();
      // A folder in the place of the file means that the file is gone as well.
      if ((type == fs::file_type::not_found || type == fs::file_type::directory) &&
          is_expected(path))
        return std::nullopt;
      git_oid id;
      // Hashes with the filters that git has for this path, so line endings converted on checkout
      // don't count as a change.
      if (type == fs::file_type::regular && is_within_root(file) &&
          git_repository_hashfile(&id, repository_.get(), path.c_str(), GIT_OBJECT_BLOB, nullptr) ==
              0)
        return id;
    }
    return content_in(head_.get(), path);
  }

  // A sparse checkout leaves files out.
  bool is_expected(const std::string& path) const {
    if (!index_) return false;
    const git_index_entry* const entry = git_index_get_bypath(index_.get(), path.c_str(), 0);
    // A path without an entry, as after a staged removal, is expected, so its absence is reported.
    // Only the mark for files left out of a sparse checkout excuses it.
    return !entry || !(entry->flags_extended & GIT_INDEX_ENTRY_SKIP_WORKTREE);
  }

  // Resolves links in the folders on the way, too. Compares whole path components: with the root
  // /w/app, the file /w/app/x is within, but /w/app2/x is not, though its text begins alike.
  bool is_within_root(const fs::path& file) const {
    std::error_code error;
    const fs::path real = fs::canonical(file, error);
    if (error) return false;
    const fs::path root = fs::canonical(root_, error);
    return error || std::ranges::mismatch(root, real).in1 == root.end();
  }

  git::Repository repository_;
  git::Tree head_;
  git::Index index_;
  fs::path root_;                           // empty for a bare repository
  // A map leaves its entries in place as it grows, so the tree pointers handed out stay valid.
  std::map<std::string, git::Tree> trees_;  // by commit
  std::map<std::string, Content> files_;
};

}  // namespace

std::vector<std::string> changed_files(const fs::path& directory,
                                       const std::optional<std::string>& base) {
  const git::Repository repository = open(directory);
  Paths paths;
  if (base) {
    const Range range = range_of(repository.get(), *base);
    paths = range.to ? between(repository.get(), range.from.get(), range.to.get())
                     : since(repository.get(), range.from.get());
  } else {
    // Without a base, uncommitted changes come first, and only when there are none does the last
    // commit count. A bare repository goes straight to the commit.
    if (!git_repository_is_bare(repository.get()))
      paths = since(repository.get(), head_tree(repository.get()).get());
    if (paths.empty()) paths = of_last_commit(repository.get());
  }
  return {paths.begin(), paths.end()};
}

std::vector<SourceDrift> drift(const fs::path& directory,
                               const std::vector<DescribingPage>& pages) {
  // Returns before the repository is opened, so without pages the directory needn't be a checkout.
  if (pages.empty()) return {};
  Checkout checkout(directory);
  // Sorts by page, file, commit and status, and merges a source that a page names twice, so the
  // result doesn't depend on the order of the input.
  std::set<std::tuple<std::string, std::string, std::string, Drift>> found;
  for (const DescribingPage& page : pages)
    for (const PageSource& source : page.source_files)
      if (const auto status = checkout.drift_of(source))
        found.emplace(page.path, source.path, source.commit, *status);
  std::vector<SourceDrift> drift;
  for (const auto& [page, file, commit, status] : found)
    drift.push_back({page, file, commit, status});
  return drift;
}

}  // namespace orvane::checkout_diff
