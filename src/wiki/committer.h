// Makes the commits of the wiki's history with the git library.
//
// The repository stays open, and its index in memory, from one commit to the next. A commit puts
// the changed files into the tree of the latest one, so it costs what changed, and never takes back
// what another client committed. The index is what other clients need, and what tells cheaply which
// files changed.
//
// They would take back whatever the branch has and the index lacks, so both change together. But the
// index has an entry for each file, and is written as a whole: in a wiki of 100,000 pages that costs 17
// MB and most of the time. There, commits of a few files wait beside the branch, under a name of their
// own that outlives a crash, until `show` writes the index for all of them.
#pragma once

#include <optional>
#include <set>
#include <string>

#include "wiki/working_tree.h"

namespace orvane::wiki {

class Committer {
 public:
  Committer(const Files& files, HistoryHealth& health) : files_(files), working_tree_(files, health) {}

  // Those of the files, or of the files below these directories, that the latest commit does not
  // hold as they are.
  std::set<std::string> changed(const std::set<std::string>& paths);
  // Does most of a commit of very many files: puts them, and the directories that hold them, into the
  // repository's storage. For a Committer of its own, which is of no more use then.
  StoredFiles store(const std::set<std::string>& changes, const std::stop_token& stop);
  // Commits them, and returns nothing when there are none. Throws while another client is at work.
  std::optional<std::string> commit(const std::string& message, const std::set<std::string>& paths,
                                    const StoredFiles& stored);

  // Whether commits wait that other clients don't see yet.
  bool has_waiting() const;
  // Lets them be seen. What others have committed meanwhile stays. Throws while another client is at
  // work.
  void show();

 private:
  // Other clients write the index too, without what waits.
  void read_index();
  std::set<std::string> waiting_paths() const;
  void join(const git_oid& theirs, const git_oid& ours);
  git_oid tree_with(const std::set<std::string>& paths, const git_tree* latest,
                    ObjectPack* pack = nullptr) const;

  const Files& files_;
  WorkingTree working_tree_;
};

}  // namespace orvane::wiki
