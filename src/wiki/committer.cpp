#include "wiki/committer.h"

#include <algorithm>
#include <map>
#include <vector>

#include "base/log.h"
#include "wiki/page_files.h"

namespace orvane::wiki {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr log::Target log_git{"orvane_wiki::git"};

// A change that nobody reported is found after this time.
constexpr auto longest_between_sweeps = 10min;

// A file that is put into a tree, or taken out where there is no entry.
struct Change {
  std::string_view path;
  const git_index_entry* entry;
};

bool is_empty(const git_oid& tree) {
  return git_oid_streq(&tree, "4b825dc642cb6eb9a060e54bf8d69288fbee4904") == 0;
}

// The tree with the changes made. Costs what the changed directories hold; a tree made from the
// index costs what all of them hold.
git_oid changed_tree(git_repository* repository, const git_tree* tree,
                     const std::vector<Change>& changes) {
  const auto builder = git::make<git::TreeBuilder>(git_treebuilder_new, repository, tree);
  std::map<std::string, std::vector<Change>> in_directories;
  for (const Change& change : changes) {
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
    const git_oid id = changed_tree(repository, old.get(), changes_there);
    if (!is_empty(id)) {
      git::check(
          git_treebuilder_insert(nullptr, builder.get(), name.c_str(), &id, GIT_FILEMODE_TREE));
    } else if (old) {
      git::check(git_treebuilder_remove(builder.get(), name.c_str()));
    }
  }
  git_oid id;
  git::check(git_treebuilder_write(&id, builder.get()));
  return id;
}

// Whether the path or a directory above it is in the set.
bool is_covered(const std::set<std::string>& paths, std::string path) {
  while (!paths.contains(path)) {
    const std::size_t slash = path.rfind('/');
    if (slash == std::string::npos) return false;
    path.resize(slash);
  }
  return true;
}

}  // namespace

Committer::Committer(const Files& files) : files_(files), repository_(git::open(files.root())) {
  try {
    index_ = git::make<git::Index>(git_repository_index, repository_.get());
  } catch (const git::Error& error) {
    log_git.warn("wiki git index cannot be read; making it anew", {{"error", error.what()}});
    std::filesystem::remove(files.root() / ".git" / "index");
    index_ = git::make<git::Index>(git_repository_index, repository_.get());
  }
}

std::optional<std::string> Committer::commit(const std::string& message,
                                             std::set<std::string> paths) {
  git_repository* const repository = repository_.get();
  const std::optional<git_oid> head = git::head(repository);
  if (last_sweep_ && head_ != (head ? git::text(*head) : "")) {
    log_git.warn("HEAD moved under the kept index; re-reading it and walking");
    last_sweep_.reset();
  }
  git::check(git_index_read(index_.get(), false));  // other clients write it too
  if (git_repository_state(repository) != GIT_REPOSITORY_STATE_NONE ||
      git_index_has_conflicts(index_.get())) {
    throw WikiError(
        WikiError::Kind::io,
        "a merge or rebase is under way in the wiki's git repository; finish or abort it");
  }

  const bool sweeps = must_sweep(paths);
  if (sweeps) paths.merge(find_changes(paths));
  for (const std::string& path : paths) stage(path);

  git::Commit parent;
  git::Tree old;
  if (head) {
    parent = git::make<git::Commit>(git_commit_lookup, repository, &*head);
    old = git::make<git::Tree>(git_commit_tree, parent.get());
  }
  const git_oid tree_id = sweeps ? tree_of_index() : tree_with(paths, old.get());
  // Before the commit: a crash between the two leaves changes staged, and not taken back.
  if (!paths.empty()) write_index();
  std::optional<std::string> made;
  if (old ? !git_oid_equal(&tree_id, git_tree_id(old.get())) : !is_empty(tree_id)) {
    const auto tree = git::make<git::Tree>(git_tree_lookup, repository, &tree_id);
    const auto signature = git::make<git::Signature>(git_signature_now, git::author, git::email);
    const git_commit* parents[] = {parent.get()};
    git_oid id;
    git::check(git_commit_create(&id, repository, "HEAD", signature.get(), signature.get(), nullptr,
                                 message.c_str(), tree.get(), parent ? 1 : 0, parents));
    made = git::text(id);
    log_git.debug("wiki commit", {{"oid", *made}, {"touched", paths.size()}, {"walked", sweeps}});
  }
  head_ = made ? *made : head ? git::text(*head) : "";
  return made;
}

bool Committer::must_sweep(const std::set<std::string>& reported) const {
  const auto concerns_directory = [&](const std::string& path) {
    return files_.kind(path) == files::Kind::directory ||
           git_index_find_prefix(nullptr, index_.get(), (path + "/").c_str()) == 0;
  };
  return !last_sweep_ || Clock::now() - *last_sweep_ >= longest_between_sweeps ||
         reported.empty() || std::ranges::any_of(reported, concerns_directory);
}

std::set<std::string> Committer::find_changes(const std::set<std::string>& reported) {
  files_.check_tree();
  git_diff_options options = GIT_DIFF_OPTIONS_INIT;
  options.flags = GIT_DIFF_INCLUDE_UNTRACKED | GIT_DIFF_RECURSE_UNTRACKED_DIRS |
                  GIT_DIFF_INCLUDE_TYPECHANGE | GIT_DIFF_IGNORE_SUBMODULES;
  const auto diff =
      git::make<git::Diff>(git_diff_index_to_workdir, repository_.get(), index_.get(), &options);
  std::set<std::string> changes;
  std::vector<std::string> unreported;
  for (std::size_t i = 0; i < git_diff_num_deltas(diff.get()); ++i) {
    const std::string path = git_diff_get_delta(diff.get(), i)->new_file.path;
    if (!belongs(path)) continue;
    changes.insert(path);
    if (!is_covered(reported, path)) unreported.push_back(path);
  }
  // What is written at this moment is reported by now.
  std::erase_if(unreported, [&](const std::string& path) { return files_.is_reported(path); });
  if (last_sweep_ && !unreported.empty()) {
    log_git.warn("the sweep staged writes nobody reported: a writer bypassed the wiki",
                 {{"count", unreported.size()}, {"first", unreported.front()}});
  }
  // Another client may have added what has no place in the history.
  for (std::size_t i = 0; i < git_index_entrycount(index_.get()); ++i) {
    const std::string path = git_index_get_byindex(index_.get(), i)->path;
    if (!belongs(path)) changes.insert(path);
  }
  last_sweep_ = Clock::now();
  return changes;
}

bool Committer::belongs(const std::string& path) const {
  // A repository within this one is reported with a slash at its end.
  return !path.ends_with('/') && files_.has_history(path);
}

bool Committer::is_ignored(const std::string& path) const {
  // A person may keep an editor's files out, but a page that is not in the history cannot be
  // restored.
  if (page_at(path) || git_index_get_bypath(index_.get(), path.c_str(), 0))
    return false;
  int ignored = 0;
  git::check(git_ignore_path_is_ignored(&ignored, repository_.get(), path.c_str()));
  return ignored != 0;
}

void Committer::stage(const std::string& path) {
  if (belongs(path) && files_.kind(path) == files::Kind::file && !is_ignored(path)) {
    const int result = git_index_add_bypath(index_.get(), path.c_str());
    if (result == 0) return;
    if (result != GIT_ENOTFOUND) {
      if (git_error_last()->klass != GIT_ERROR_INDEX) throw git::Error(result);
      log_git.warn("skipping invalid reported git path",
                   {{"path", path}, {"error", git_error_last()->message}});
      return;
    }
  }
  git_index_remove(index_.get(), path.c_str(), 0);  // fails where there was none
}

git_oid Committer::tree_of_index() {
  git_oid id;
  if (git_index_write_tree(&id, index_.get()) == 0) return id;
  // A power cut can leave an index that names objects which never reached the disk.
  log_git.warn("index could not be written as a tree; re-hashing the working tree",
               {{"error", git::Error(-1).what()}});
  git::check(git_index_clear(index_.get()));
  last_sweep_.reset();
  for (const std::string& path : find_changes({})) stage(path);
  git::check(git_index_write_tree(&id, index_.get()));
  return id;
}

git_oid Committer::tree_with(const std::set<std::string>& paths, const git_tree* old) const {
  std::vector<Change> changes;
  for (const std::string& path : paths)
    changes.push_back({path, git_index_get_bypath(index_.get(), path.c_str(), 0)});
  return changed_tree(repository_.get(), old, changes);
}

void Committer::write_index() {
  const int result = git_index_write(index_.get());
  if (result == GIT_ELOCKED)
    last_sweep_.reset();  // another client works on it; the next commit catches up
  else
    git::check(result);
}

}  // namespace orvane::wiki
