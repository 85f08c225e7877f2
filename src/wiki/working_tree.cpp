#include "wiki/working_tree.h"

#include <system_error>
#include <utility>
#include <vector>

#include "base/log.h"
#include "core/page_path.h"
#include "wiki/tree_walk.h"

namespace orvane::wiki {
namespace {

constexpr log::Target log_git{"orvane_wiki::git"};

// The history keeps each version for good, and a file is in memory while it is added.
constexpr std::uint64_t longest_file = 64 << 20;

constexpr std::size_t many_entries = 5000;

std::filesystem::path index_file(const Files& files) {
  return files.root() / ".git" / "index";
}

// Editors and other programs keep their own state there, and change it with every click.
bool is_in_hidden_directory(std::string_view path) {
  const std::size_t name = path.rfind('/');
  return name != path.npos &&
         (path.starts_with('.') || path.substr(0, name).find("/.") != path.npos);
}

}  // namespace

WorkingTree::WorkingTree(const Files& files, HistoryHealth& health)
    : files_(files), health_(health), repository_(git::open(files.root())) {
  try {
    index_ = git::make<git::Index>(git_repository_index, repository_.get());
  } catch (const git::Error& error) {
    log_git.warn("wiki git index cannot be read; making it anew", {{"error", error.what()}});
    std::filesystem::remove(index_file(files));
    index_ = git::make<git::Index>(git_repository_index, repository_.get());
  }
}

const git_index_entry* WorkingTree::entry(const std::string& path) const {
  return git_index_get_bypath(index_.get(), path.c_str(), 0);
}

bool WorkingTree::read_index() {
  const auto before = std::exchange(known_index_, files::fingerprint(index_file(files_)));
  git::check(git_index_read(index_.get(), false));
  return known_index_ != before;
}

bool WorkingTree::has_large_index() const {
  return git_index_entrycount(index_.get()) >= many_entries;
}

void WorkingTree::write_index() {
  if (files::fingerprint(index_file(files_)) != known_index_) git::refuse_busy();
  // All entries are written each time. This form leaves out what their paths have in common, which
  // is half of it.
  if (has_large_index()) git_index_set_version(index_.get(), 4);
  git::check(git_index_write(index_.get()));
  known_index_ = files::fingerprint(index_file(files_));
}

// --- What changed --------------------------------------------------------------------------------

std::set<std::string> WorkingTree::changed(const std::set<std::string>& paths) const {
  std::set<std::string> changes;
  for (const std::string& path : paths) {
    attempt(path, health_, [&] {
      const FileState state = state_of(files_.root() / path);
      if (!path.empty() && (is_changed(path, state) || !is_committed(path))) changes.insert(path);
      if (state.kind == files::Kind::directory || has_entries_below(path))
        add_changed_below(path, changes);
    });
  }
  if (paths.contains("")) add_staged(changes);
  return changes;
}

bool WorkingTree::has_entries_below(const std::string& directory) const {
  return git_index_find_prefix(nullptr, index_.get(), (directory + "/").c_str()) == 0;
}

void WorkingTree::add_changed_below(const std::string& directory,
                                    std::set<std::string>& changes) const {
  const std::string prefix = directory.empty() ? "" : directory + "/";
  std::size_t first = 0;
  if (!prefix.empty()) git_index_find_prefix(&first, index_.get(), prefix.c_str());
  // Which entries have their file. Only those are looked for that the walk did not meet.
  std::vector<bool> is_met(git_index_entrycount(index_.get()));
  walk(files_.root(), directory, health_, [&](const std::string& path, const FileState& state) {
    std::size_t place = 0;
    if (git_index_find(&place, index_.get(), path.c_str()) == 0) is_met[place] = true;
    if (is_changed(path, state)) changes.insert(path);
  });
  for (std::size_t i = first; i < is_met.size(); ++i) {
    const std::string path = git_index_get_byindex(index_.get(), i)->path;
    if (!path.starts_with(prefix)) break;
    if (is_met[i]) continue;
    try {
      if (is_changed(path, state_of(files_.root() / path))) changes.insert(path);
    } catch (const std::system_error&) {
      // Below a directory that the walk has left out.
    }
  }
}

// Another client may have staged what it never committed, and so may a run of ours that was killed.
void WorkingTree::add_staged(std::set<std::string>& changes) const {
  const git::Tree latest = git::latest_tree(repository_.get());
  const auto diff = git::make<git::Diff>(git_diff_tree_to_index, repository_.get(), latest.get(),
                                         index_.get(), nullptr);
  for (std::size_t i = 0; i < git_diff_num_deltas(diff.get()); ++i)
    changes.insert(git_diff_get_delta(diff.get(), i)->new_file.path);
}

bool WorkingTree::is_changed(const std::string& path, const FileState& state) const {
  const git_index_entry* known = entry(path);
  if (!files_.has_history(path)) return known != nullptr;
  switch (state.kind) {
    case files::Kind::file:
      return !(known && state.is_as(*known)) && is_ours(path);
    case files::Kind::missing:
      health_.forget(path);
      // Somebody may have checked out a part of the wiki only.
      return known && !(known->flags_extended & GIT_INDEX_ENTRY_SKIP_WORKTREE) && is_ours(path);
    case files::Kind::directory:
      return known && known->mode != GIT_FILEMODE_COMMIT;
    default:
      break;
  }
  // Emacs marks what it edits by links that lead nowhere.
  if (!known && !path.substr(path.rfind('/') + 1).starts_with(".#"))
    health_.leave_out(path, state.kind == files::Kind::link ? "a symbolic link" : "no plain file");
  return false;
}

bool WorkingTree::is_committed(const std::string& path) const {
  git::TreeEntry committed;
  if (const git::Tree latest = git::latest_tree(repository_.get())) {
    git_tree_entry* found = nullptr;
    const int result = git_tree_entry_bypath(&found, latest.get(), path.c_str());
    if (result != GIT_ENOTFOUND) git::check(result);
    committed.reset(found);
    // A directory is committed by its files.
    if (found && git_tree_entry_type(found) == GIT_OBJECT_TREE) committed.reset();
  }
  const git_index_entry* known = entry(path);
  if (!known || !committed) return !known && !committed;
  return git_oid_equal(git_tree_entry_id(committed.get()), &known->id);
}

// Whether commits take the file. Otherwise it is left to the person, who may add it by hand.
bool WorkingTree::is_ours(const std::string& path) const {
  if (page_path::is_page(path)) return true;  // what is in no commit cannot be restored
  if (is_in_hidden_directory(path)) return false;
  if (entry(path)) return true;
  int is_ignored = 0;
  git::check(git_ignore_path_is_ignored(&is_ignored, repository_.get(), path.c_str()));
  return !is_ignored;
}

// --- Into the index ------------------------------------------------------------------------------

StoredFiles WorkingTree::store(const std::set<std::string>& paths, ObjectPack& pack,
                               const std::stop_token& stop) const {
  StoredFiles stored;
  for (const std::string& path : paths) {
    if (stop.stop_requested()) break;
    attempt(path, health_, [&] {
      const FileState state = state_of(files_.root() / path);
      if (state.kind != files::Kind::file || !files_.has_history(path)) return;
      const auto file = store(path, state);
      if (!file) return;
      stored.emplace(path, *file);
      pack.add(file->id, path, state.size);
    });
  }
  return stored;
}

std::optional<git_index_entry> WorkingTree::store(const std::string& path,
                                                  const FileState& state) const {
  if (state.size > longest_file) {
    health_.leave_out(path, "larger than 64 MB");
    return std::nullopt;
  }
  const std::optional<std::string> content = files_.read(path);
  if (!content) return std::nullopt;
  git_index_entry stored = state.noted;
  if (git_index_caps(index_.get()) & GIT_INDEX_CAPABILITY_NO_FILEMODE)
    stored.mode = GIT_FILEMODE_BLOB;  // the disk gives every file the same rights
  git::check(
      git_blob_create_from_buffer(&stored.id, repository_.get(), content->data(), content->size()));
  return stored;
}

void WorkingTree::stage(const std::string& path, const StoredFiles& stored) {
  attempt(path, health_, [&] {
    const FileState state = state_of(files_.root() / path);
    if (!files_.has_history(path) || state.kind == files::Kind::missing ||
        state.kind == files::Kind::directory) {
      git_index_remove(index_.get(), path.c_str(), 0);  // fails where there was none
      health_.take_in(path);
      return;
    }
    if (state.kind != files::Kind::file) return;

    const auto before = stored.find(path);
    auto file =
        before != stored.end() && state.is_as(before->second) ? before->second : store(path, state);
    if (!file) return;
    file->path = path.c_str();
    const int result = git_index_add(index_.get(), &*file);
    if (result == 0) {
      health_.take_in(path);
      return;
    }
    const git::Error error(result);
    if (!error.is_about_names()) throw error;
    health_.leave_out(path, error.what());
  });
}

}  // namespace orvane::wiki
