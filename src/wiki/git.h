// The git library in this program's manner: what it makes is freed at the end of its scope, and
// what it refuses is thrown. For the modules of the wiki's history, and for reading that of checkouts.
#pragma once

#include <filesystem>
#include <git2.h>
#include <memory>
#include <optional>
#include <string>

#include "wiki/errors.h"

namespace orvane::wiki::git {

// Who makes the commits.
constexpr const char* author = "orvane";
constexpr const char* email = "orvane@localhost";

// Settings below the wiki's root that only our handles read.
constexpr const char* private_config = ".git/orvane.gitconfig";

class Error : public WikiError {
 public:
  // What the library says about its latest failure on this thread.
  explicit Error(int code);

  // Whether another git client, or an editor that saves right now, was in the way: trying again
  // helps.
  bool is_passing() const { return is_passing_; }
  // Whether git refuses a path for its name.
  bool is_about_names() const { return is_about_names_; }

 private:
  bool is_passing_;
  bool is_about_names_;
};

void check(int result);

template <auto free>
struct Free {
  template <class T>
  void operator()(T* object) const {
    free(object);
  }
};
using Repository = std::unique_ptr<git_repository, Free<git_repository_free>>;
using Config = std::unique_ptr<git_config, Free<git_config_free>>;
using Index = std::unique_ptr<git_index, Free<git_index_free>>;
using Commit = std::unique_ptr<git_commit, Free<git_commit_free>>;
using Tree = std::unique_ptr<git_tree, Free<git_tree_free>>;
using TreeEntry = std::unique_ptr<git_tree_entry, Free<git_tree_entry_free>>;
using TreeBuilder = std::unique_ptr<git_treebuilder, Free<git_treebuilder_free>>;
using Blob = std::unique_ptr<git_blob, Free<git_blob_free>>;
using Object = std::unique_ptr<git_object, Free<git_object_free>>;
using Diff = std::unique_ptr<git_diff, Free<git_diff_free>>;
using Signature = std::unique_ptr<git_signature, Free<git_signature_free>>;
using Reference = std::unique_ptr<git_reference, Free<git_reference_free>>;
using Revwalk = std::unique_ptr<git_revwalk, Free<git_revwalk_free>>;

// make<Commit>(git_commit_lookup, repository, &id)
template <class Owner, class... Parameters, class... Arguments>
Owner make(int (*function)(typename Owner::pointer*, Parameters...), Arguments... arguments) {
  typename Owner::pointer made = nullptr;
  check(function(&made, arguments...));
  return Owner(made);
}

// Before anything else of the library.
void start_library();

std::string text(const git_oid& id);

// What HEAD stands for; nothing while there is no commit.
std::optional<git_oid> head(git_repository* repository);

// The commits that wait beside the branch (see committer.h), and the one that it stood at before them.
constexpr const char* waiting = "refs/orvane/waiting";
constexpr const char* waiting_since = "refs/orvane/waiting-since";

// What the name of a reference stands for; nothing where there is none.
std::optional<git_oid> target(git_repository* repository, const char* reference);

// The newest commit, shown by the branch or still waiting; nothing while there is none.
std::optional<git_oid> latest(git_repository* repository);

// The files of the latest commit; none while there is no commit.
Tree latest_tree(git_repository* repository);

// The directory that the entry stands for; none for anything else.
Tree subtree(git_repository* repository, const git_tree_entry* entry);

// Refuses a repository that would lead git out of the wiki. Costs the same however much is stored.
void check_metadata(const std::filesystem::path& root);

Repository open(const std::filesystem::path& root);

// A checkout of the user's, only to be read. It may belong to somebody else, as it often does in
// containers: reading starts nothing that its owner could have put there. `flags` as for
// git_repository_open_ext. For programs with one thread at it.
Repository open_checkout(const std::filesystem::path& place, unsigned flags);

// Throws while a commit would get in the way of a person at work with another git client: it has
// locked the index, is about to finish a merge, or has an older state checked out.
void check_is_free(const std::filesystem::path& root);
bool is_free(const std::filesystem::path& root);
[[noreturn]] void refuse_busy();
[[noreturn]] void refuse_merge();

}  // namespace orvane::wiki::git
