/*
 * Makes commits from trees alone: the changed paths are staged in the index in memory, and their
 * entries go into the tree of the latest commit. `commit` then writes the index and moves the
 * branch, or, where the index is large, leaves the commit under `git::waiting`, with the commit it
 * started from under `git::waiting_since`. `show` later brings such commits to the branch, through
 * `join` if the branch has gone another way. Both read the index before they look for conflicts or
 * stage anything.
 */
#include "wiki/committer.h"

#include <map>
#include <vector>

#include "base/log.h"
#include "wiki/repository.h"

namespace orvane::wiki {
namespace {

constexpr log::Target log_git{"orvane_wiki::git"};

// A file that is put into a tree, or taken out where there is no entry.
struct Change {
  std::string_view path;
  const git_index_entry* entry;
};

// More than that are worth an index of their own.
constexpr std::size_t most_waiting_files = 50;

void point(git_repository* repository, const char* reference, const git_oid& commit) {
  git::make<git::Reference>(git_reference_create, repository, reference, &commit, 1,
                            static_cast<const char*>(nullptr));
}

// Git names a tree by its content, so a tree without entries has this id. `git_oid_streq` returns
// 0 when they match.
bool is_empty(const git_oid& tree) {
  return git_oid_streq(&tree, "4b825dc642cb6eb9a060e54bf8d69288fbee4904") == 0;
}

// The tree with the changes made. Costs what the changed directories hold; a tree made from the
// index costs what all of them hold.
git_oid changed_tree(git_repository* repository, const git_tree* tree,
                     const std::vector<Change>& changes, ObjectPack* pack) {
  const auto builder = git::make<git::TreeBuilder>(git_treebuilder_new, repository, tree);
  std::map<std::string, std::vector<Change>> in_directories;
  for (const Change& change : changes) {
    // Without a slash the name is the whole path, so `c.md` is settled in this loop. `a/b.md` is
    // kept as `b.md` under `a`, and one recursive call handles all that changed there.
    const std::string name(change.path.substr(0, change.path.find('/')));
    if (name.size() < change.path.size()) {
      in_directories[name].push_back({change.path.substr(name.size() + 1), change.entry});
    } else if (change.entry) {
      git::check(git_treebuilder_insert(nullptr, builder.get(), name.c_str(), &change.entry->id,
                                        static_cast<git_filemode_t>(change.entry->mode)));
    } else if (git_treebuilder_get(builder.get(), name.c_str())) {
      git::check(git_treebuilder_remove(builder.get(), name.c_str()));
    }
  }
  for (const auto& [name, changes_there] : in_directories) {
    const git::Tree old =
        git::subtree(repository, git_treebuilder_get(builder.get(), name.c_str()));
    const git_oid id = changed_tree(repository, old.get(), changes_there, pack);
    // A directory that lost its last file leaves its parent too, as git keeps no empty ones.
    // Without an old one there is nothing to remove, and libgit2 fails on names that the tree
    // lacks.
    if (!is_empty(id)) {
      git::check(
          git_treebuilder_insert(nullptr, builder.get(), name.c_str(), &id, GIT_FILEMODE_TREE));
    } else if (old) {
      git::check(git_treebuilder_remove(builder.get(), name.c_str()));
    }
  }
  git_oid id;
  git::check(git_treebuilder_write(&id, builder.get()));
  constexpr std::size_t entry_size = 50;
  // Only `store` passes a pack. The size is reckoned at 50 bytes an entry, so 200 entries count as
  // 10,000.
  if (pack) pack->add(id, "", git_treebuilder_entrycount(builder.get()) * entry_size);
  return id;
}

}  // namespace

std::set<std::string> Committer::changed(const std::set<std::string>& paths) {
  read_index();
  return working_tree_.changed(paths);
}

StoredFiles Committer::store(const std::set<std::string>& changes, const std::stop_token& stop) {
  ObjectPack pack(working_tree_.repository());
  StoredFiles stored = working_tree_.store(changes, pack, stop);
  // The trees take their entries from the index, hence the staging, which nothing here writes to
  // disk. After a stop both are skipped, but the pack is still written.
  if (!stop.stop_requested()) {
    for (const std::string& path : changes) working_tree_.stage(path, stored);
    tree_with(changes, git::latest_tree(working_tree_.repository()).get(), &pack);
  }
  pack.write();
  return stored;
}

std::optional<std::string> Committer::commit(const std::string& message,
                                             const std::set<std::string>& paths,
                                             const StoredFiles& stored) {
  const std::set<std::string> changes = changed(paths);
  if (changes.empty()) return std::nullopt;
  git::check_is_free(files_.root());
  if (working_tree_.has_conflicts()) git::refuse_merge();
  git_repository* const repository = working_tree_.repository();
  // 50 files may wait, 51 may not. The first commit of a repository can't, because `waiting_since`
  // needs a parent to point to.
  const bool waits = working_tree_.has_large_index() && changes.size() <= most_waiting_files &&
                     git::head(repository);
  if (!waits) show();
  const repository::CommitMark mark(files_.root());
  for (const std::string& path : changes) working_tree_.stage(path, stored);

  git::Commit parent;
  git::Tree latest;
  if (const std::optional<git_oid> id = git::latest(repository)) {
    parent = git::make<git::Commit>(git_commit_lookup, repository, &*id);
    latest = git::make<git::Tree>(git_commit_tree, parent.get());
  }
  const git_oid tree_id = tree_with(changes, latest.get());
  // The same tree as before, or an empty one where there is no commit yet, would make a commit
  // that changes nothing. What was staged is still written, unless the commit was to wait.
  if (latest ? git_oid_equal(&tree_id, git_tree_id(latest.get())) : is_empty(tree_id)) {
    if (!waits) working_tree_.write_index();
    return std::nullopt;
  }

  const auto tree = git::make<git::Tree>(git_tree_lookup, repository, &tree_id);
  const auto signature = git::make<git::Signature>(git_signature_now, git::author, git::email);
  const git_commit* parents[] = {parent.get()};
  git_oid id;
  const auto create = [&](const char* branch) {
    git::check(git_commit_create(&id, repository, branch, signature.get(), signature.get(), nullptr, message.c_str(),
                                 tree.get(), parent ? 1 : 0, parents));
  };
  // Stores the commit without moving a reference, so that little is left to do after the last
  // check. The later call with `HEAD` has the same signature, tree and parents, hence the same id,
  // and libgit2 refuses it if the branch's tip is no longer the first parent.
  create(nullptr);
  if (waits) {
    // Set only by the first commit that waits, as the diff from here to `waiting` must cover all
    // of them.
    if (!has_waiting()) point(repository, git::waiting_since, *git_commit_id(parent.get()));
    point(repository, git::waiting, id);
  } else {
    // Somebody may have begun to pull since. What is left takes less time than git needs to begin.
    git::check_is_free(files_.root());
    // Before the branch: a crash between the two leaves changes staged, and not taken back.
    working_tree_.write_index();
    create("HEAD");
  }
  log_git.debug("wiki commit", {{"oid", git::text(id)}, {"touched", changes.size()}});
  return git::text(id);
}

bool Committer::has_waiting() const {
  return git::target(working_tree_.repository(), git::waiting).has_value();
}

void Committer::show() {
  git_repository* const repository = working_tree_.repository();
  const auto ours = git::target(repository, git::waiting);
  if (!ours) return;
  git::check_is_free(files_.root());
  read_index();
  if (working_tree_.has_conflicts()) git::refuse_merge();
  const repository::CommitMark mark(files_.root());
  const auto theirs = git::head(repository);
  // If both are the same, the branch has moved already, as after a crash just before the
  // references were removed. Only that is left to do then.
  if (theirs && !git_oid_equal(&*theirs, &*ours)) {
    git::check_is_free(files_.root());  // reading the index took a while
    working_tree_.write_index();
    // The branch has nothing that ours lacks, so it can simply move forward. The identity set here
    // is the one that the reflog names.
    if (git_graph_descendant_of(repository, &*ours, &*theirs) == 1) {
      git::check(git_repository_set_ident(repository, git::author, git::email));
      const auto branch = git::make<git::Reference>(git_repository_head, repository);
      git::make<git::Reference>(git_reference_set_target, branch.get(), &*ours, "commit");
    } else {
      join(*theirs, *ours);
    }
  }
  // `waiting` goes first: a crash in between leaves only `waiting_since`, which the next commit to
  // wait overwrites. The other way round, `waiting_paths` would find nothing to join.
  git::check(git_reference_remove(repository, git::waiting));
  git::check(git_reference_remove(repository, git::waiting_since));
}

// Somebody has committed meanwhile: our files go on top. Where they wrote the history anew, perhaps
// to get a secret out of it, nothing may lead back to the former one.
void Committer::join(const git_oid& theirs, const git_oid& ours) {
  git_repository* const repository = working_tree_.repository();
  const auto commit = [&](const git_oid& id) {
    return git::make<git::Commit>(git_commit_lookup, repository, &id);
  };
  const git::Commit their_commit = commit(theirs), our_commit = commit(ours);
  const auto their_tree = git::make<git::Tree>(git_commit_tree, their_commit.get());
  const git_oid tree_id = tree_with(waiting_paths(), their_tree.get());
  const auto tree = git::make<git::Tree>(git_tree_lookup, repository, &tree_id);
  const auto before = git::target(repository, git::waiting_since);
  // Where their branch still builds on the commit that ours started from, the new commit gets both
  // parents. Otherwise, also when libgit2 can't tell, only the first of `parents` counts.
  const bool goes_on = before && git_graph_descendant_of(repository, &theirs, &*before) == 1;
  const auto signature = git::make<git::Signature>(git_signature_now, git::author, git::email);
  const git_commit* parents[] = {their_commit.get(), our_commit.get()};
  git_oid id;
  git::check(git_commit_create(&id, repository, "HEAD", signature.get(), signature.get(), nullptr,
                               "what agents wrote meanwhile", tree.get(), goes_on ? 2 : 1,
                               parents));
}

void Committer::read_index() {
  // An index that others wrote lacks the waiting files. They are staged anew, as `join` takes
  // their entries from it.
  if (!working_tree_.read_index() || !has_waiting() || working_tree_.has_conflicts()) return;
  for (const std::string& path : waiting_paths()) working_tree_.stage(path, {});
}

std::set<std::string> Committer::waiting_paths() const {
  git_repository* const repository = working_tree_.repository();
  const auto tree = [&](const char* reference) -> git::Tree {
    const auto id = git::target(repository, reference);
    if (!id) return nullptr;
    const auto commit = git::make<git::Commit>(git_commit_lookup, repository, &*id);
    return git::make<git::Tree>(git_commit_tree, commit.get());
  };
  const git::Tree before = tree(git::waiting_since), after = tree(git::waiting);
  std::set<std::string> paths;
  if (!before || !after) return paths;  // they were shown in this very moment
  const auto diff =
      git::make<git::Diff>(git_diff_tree_to_tree, repository, before.get(), after.get(), nullptr);
  // A deleted file has its path in `new_file` too. As no renames are searched for, a moved file
  // gives two deltas, one for each path.
  for (std::size_t i = 0; i < git_diff_num_deltas(diff.get()); ++i)
    paths.insert(git_diff_get_delta(diff.get(), i)->new_file.path);
  return paths;
}

git_oid Committer::tree_with(const std::set<std::string>& paths, const git_tree* latest,
                             ObjectPack* pack) const {
  std::vector<Change> changes;
  // A null entry takes the path out of the tree. The changes only refer to the strings in `paths`,
  // which must outlive them.
  for (const std::string& path : paths) changes.push_back({path, working_tree_.entry(path)});
  return changed_tree(working_tree_.repository(), latest, changes, pack);
}

}  // namespace orvane::wiki
