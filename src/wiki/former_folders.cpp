/*
 * Finds earlier folders of projects by comparing the ids of files across the git history. One walk
 * over the commits gathers the states of each project folder, newest first. Folders missing from
 * the latest commit are then judged by their last files, less those that remaining projects also
 * hold, against all that the given folders have held. Each folder that matches adds its own states
 * to that pool, so chains of moves are followed until a round finds nothing new.
 */
#include "wiki/former_folders.h"

#include <algorithm>
#include <map>
#include <vector>

#include "core/page_path.h"

namespace orvane::wiki {
namespace {

struct Before {
  bool operator()(const git_oid& one, const git_oid& other) const { return git_oid_cmp(&one, &other) < 0; }
};
using Ids = std::set<git_oid, Before>;

// What each folder of a project has held, the newest state first.
using States = std::map<std::string, std::vector<git_oid>>;

class Folders {
 public:
  explicit Folders(git_repository* repository) : repository_(repository) {
    const auto walk = git::make<git::Revwalk>(git_revwalk_new, repository);
    // Topological order puts children before their parents even where the clocks of machines
    // disagree. former_folders relies on it when it takes the front state as the last one.
    git::check(git_revwalk_sorting(walk.get(), GIT_SORT_TOPOLOGICAL | GIT_SORT_TIME));
    git::check(git_revwalk_push_glob(walk.get(), "refs/*"));
    for (git_oid id; git_revwalk_next(&id, walk.get()) == 0;) {
      const auto commit = git::make<git::Commit>(git_commit_lookup, repository, &id);
      note(git::make<git::Tree>(git_commit_tree, commit.get()).get());
    }
  }

  const States& states() const { return states_; }

  // Adds all files in it, but for the one that says whose folder it is. Most states share most of their folders: those
  // that were seen are passed over.
  void add_files(const git_oid& state, Ids& files, Ids& seen) const {
    if (!seen.insert(state).second) return;
    const auto tree = git::make<git::Tree>(git_tree_lookup, repository_, &state);
    for (std::size_t i = 0; i < git_tree_entrycount(tree.get()); ++i) {
      const git_tree_entry* entry = git_tree_entry_byindex(tree.get(), i);
      if (git_tree_entry_type(entry) == GIT_OBJECT_TREE)
        add_files(*git_tree_entry_id(entry), files, seen);
      else if (git_tree_entry_name(entry) != page_path::manifest)
        files.insert(*git_tree_entry_id(entry));
    }
  }

 private:
  void note(const git_tree* all) {
    for (std::size_t i = 0; i < git_tree_entrycount(all); ++i) {
      const git_tree_entry* workspace = git_tree_entry_byindex(all, i);
      const git::Tree projects = git::subtree(repository_, workspace);
      if (!projects || !seen_.insert(*git_tree_entry_id(workspace)).second) continue;
      for (std::size_t j = 0; j < git_tree_entrycount(projects.get()); ++j) {
        const git_tree_entry* project = git_tree_entry_byindex(projects.get(), j);
        if (git_tree_entry_type(project) != GIT_OBJECT_TREE) continue;
        auto& states = states_[fmt::format("{}/{}", git_tree_entry_name(workspace), git_tree_entry_name(project))];
        const git_oid& state = *git_tree_entry_id(project);
        // A project that rests while its neighbours change gives the same state again and again:
        // S1, S1, S2 is kept as S1, S2.
        if (states.empty() || !git_oid_equal(&states.back(), &state)) states.push_back(state);
      }
    }
  }

  // Not owned. add_files looks up trees in it later, so it must outlive this object.
  git_repository* const repository_;
  States states_;
  Ids seen_;  // folders of workspaces
};

bool is_in(const git_tree* tree, const std::string& folder) {
  git_tree_entry* found = nullptr;
  const bool is_there = tree && git_tree_entry_bypath(&found, tree, folder.c_str()) == 0;
  // An entry found by path belongs to the caller, unlike those by index. When nothing was found
  // this frees null, which does nothing.
  git_tree_entry_free(found);
  return is_there;
}

}  // namespace

std::set<std::string> former_folders(git_repository* repository, const std::set<std::string>& folders) {
  const Folders all(repository);
  const git::Tree latest = git::latest_tree(repository);
  std::map<std::string, Ids> gone;  // with their last files
  Ids kept;                         // by other projects, whose former folders stay in the history
  for (const auto& [folder, states] : all.states()) {
    if (folders.contains(folder)) continue;
    const bool is_kept = is_in(latest.get(), folder);
    // Fresh for each folder: two of them may share a subfolder, and with a common set the second
    // would lack its files.
    Ids seen;
    all.add_files(states.front(), is_kept ? kept : gone[folder], seen);
  }
  // Otherwise a file that many projects have alike, such as an unchanged template, would tie
  // unrelated folders together.
  for (auto& [folder, last] : gone) std::erase_if(last, [&](const git_oid& file) { return kept.contains(file); });

  Ids files, seen;
  const auto take = [&](const std::string& folder) {
    const auto states = all.states().find(folder);
    if (states == all.states().end()) return;
    // All states, not just the newest, because a file that was moved here may have been edited or
    // deleted since.
    for (const git_oid& state : states->second) all.add_files(state, files, seen);
  };
  std::ranges::for_each(folders, take);
  std::set<std::string> former;
  for (bool is_any_new = true; is_any_new;) {  // one may have led to the next
    is_any_new = false;
    for (const auto& [folder, last] : gone) {
      const std::size_t moved = std::ranges::count_if(last, [&](const git_oid& file) { return files.contains(file); });
      // Half is enough: of 4 last files 2 will do, of 5 it takes 3. The test for 0 keeps out
      // folders with no files left to compare, as 0 < 0 would let them pass. If a moved to b and b
      // to c, a may fail in the first round and match in the second, once b has been taken.
      if (moved == 0 || 2 * moved < last.size() || !former.insert(folder).second) continue;
      take(folder);
      is_any_new = true;
    }
  }
  return former;
}

}  // namespace orvane::wiki
