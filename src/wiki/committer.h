// Makes the commits of the wiki's history with the git library.
//
// The repository stays open, and its index in memory, from one commit to the next. A commit puts
// the changed files into the tree of the latest one, so it costs what changed, and never takes back
// what another client committed. The index is what other clients need, and what tells cheaply which
// files nobody reported.
#pragma once

#include <chrono>
#include <optional>
#include <set>
#include <string>

#include "wiki/files.h"
#include "wiki/git.h"

namespace orvane::wiki {

class Committer {
 public:
  explicit Committer(const Files& files);

  // Commits these files, and from time to time whatever else changed.
  std::optional<std::string> commit(const std::string& message, std::set<std::string> paths);

 private:
  bool must_sweep(const std::set<std::string>& reported) const;
  std::set<std::string> find_changes(const std::set<std::string>& reported);
  bool belongs(const std::string& path) const;
  bool is_ignored(const std::string& path) const;
  void stage(const std::string& path);
  git_oid tree_of_index();
  git_oid tree_with(const std::set<std::string>& paths, const git_tree* old) const;
  void write_index();

  const Files& files_;
  const git::Repository repository_;
  git::Index index_;
  std::string head_;  // as the latest commit here left it
  std::optional<std::chrono::steady_clock::time_point> last_sweep_;
};

}  // namespace orvane::wiki
