/*
 * Keeps the wiki's files in a git repository, with a Committer where the library can open it and
 * the git program otherwise. Writers reach `commit_now` straight away under `commit_lock_`; work
 * beside them goes through `commit_beside`, which compares and stores files without the lock and
 * takes it again for the commit itself. New commits may wait beside the branch until `show` puts
 * them there, so `walk` starts from both. Paths of a failed commit go back to `edits_`, where a
 * later one finds them. Reading opens a repository of its own.
 */
#include "wiki/history.h"

#include <functional>
#include <thread>

#include "base/log.h"
#include "base/memory.h"
#include "base/text.h"
#include "wiki/committer.h"
#include "wiki/git.h"
#include "wiki/git_program.h"
#include "wiki/history_forgetting.h"
#include "wiki/repository.h"

namespace orvane::wiki {
namespace {

using namespace std::chrono_literals;

constexpr log::Target log_git{"orvane_wiki::git"};

// Beyond so many commits the git program finds the changes of a file much faster.
constexpr int long_history = 500;

// So many are put into the repository's storage before the commit, which others wait for.
constexpr std::size_t many_files = 50;

History::Entry entry_of(git_commit* commit) {
  const char* summary = git_commit_summary(commit);
  const bool is_readable = summary && *summary && text::is_valid_utf8(summary);
  return {git::text(*git_commit_id(commit)), is_readable ? summary : History::no_summary,
          git_commit_time(commit)};
}

// Visits the commits from the newest on, until `visit` returns false.
void walk(git_repository* repository, const std::function<bool(git_commit*)>& visit) {
  // Without a commit on the branch there is nothing to walk. If the branch stands at A and our
  // waiting B follows it, B alone is pushed, for it leads to A. If somebody has put C on A
  // meanwhile, neither leads to the other, and both B and C are pushed.
  const auto head = git::head(repository), latest = git::latest(repository);
  if (!head) return;
  const auto walk = git::make<git::Revwalk>(git_revwalk_new, repository);
  git::check(git_revwalk_push(walk.get(), &*latest));
  // While ours wait, somebody may have committed theirs.
  if (!git_oid_equal(&*latest, &*head) &&
      git_graph_descendant_of(repository, &*latest, &*head) == 0)
    git::check(git_revwalk_push(walk.get(), &*head));
  git_oid id;
  while (git_revwalk_next(&id, walk.get()) == 0) {
    const auto commit = git::make<git::Commit>(git_commit_lookup, repository, &id);
    if (!visit(commit.get())) return;
  }
}

// Whether the trees hold different things at the path. Nothing is read of a directory that is the
// same in both.
bool differ(git_repository* repository, const git_tree* one, const git_tree* other,
            std::string_view path) {
  // For "notes/a/b.md" this compares the entries "notes", then goes on with "a/b.md" in the two
  // subtrees. A null tree counts as one without entries, so a file that just one side has is a
  // difference. Ids alone are compared; a changed file mode does not count.
  const std::string name(path.substr(0, path.find('/')));
  const git_tree_entry* in_one = one ? git_tree_entry_byname(one, name.c_str()) : nullptr;
  const git_tree_entry* in_other = other ? git_tree_entry_byname(other, name.c_str()) : nullptr;
  if (!in_one && !in_other) return false;
  if (in_one && in_other && git_oid_equal(git_tree_entry_id(in_one), git_tree_entry_id(in_other)))
    return false;
  if (name.size() == path.size()) return true;
  return differ(repository, git::subtree(repository, in_one).get(),
                git::subtree(repository, in_other).get(), path.substr(name.size() + 1));
}

// Compares with the first parent alone, so a merge counts as changing whatever it brought in from
// the others. A first commit has no parent and is compared with nothing: each file in it counts as
// changed.
bool changes(git_repository* repository, const git_commit* commit, const std::string& path) {
  const auto tree = git::make<git::Tree>(git_commit_tree, commit);
  git::Tree before;
  if (git_commit_parentcount(commit) > 0) {
    const auto parent = git::make<git::Commit>(git_commit_parent, commit, 0u);
    before = git::make<git::Tree>(git_commit_tree, parent.get());
  }
  return differ(repository, tree.get(), before.get(), path);
}

bool is_missing(const git_tree* tree, const std::string& path) {
  if (!tree) return true;
  git_tree_entry* found = nullptr;
  const int result = git_tree_entry_bypath(&found, tree, path.c_str());
  const git::TreeEntry owner(found);
  if (result != GIT_ENOTFOUND) git::check(result);
  return !found;
}

// Somebody asked for what the commit does: a person with their own client, or one of our deletions.
bool is_on_purpose(const git_commit* commit) {
  if (git_commit_author(commit)->email != std::string_view(git::email)) return true;
  const char* const summary = git_commit_summary(const_cast<git_commit*>(commit));
  // Another machine that shares the wiki learns from them that projects and sessions have left their places.
  static constexpr std::string_view deletions[] = {
      "memory_delete_page: ", "delete-page ",   "forget-sweep",   "move-project ",    "merge-project ",
      "purge-project ",       "move-session ", "purge-session ", "delete-workspace "};
  // A null summary matches none of these, and neither does "edits by hand": such a commit records
  // a missing file without saying that somebody wanted it gone.
  return std::ranges::any_of(deletions, [&](std::string_view op) {
    return std::string_view(summary ? summary : "").starts_with(op);
  });
}

// At the start, or as soon as a history that was missing is back.
void make_ready(const Files& files, bool& is_ready) {
  if (!is_ready) repository::prepare(files.root());
  is_ready = true;
}

// A repository that the library cannot open may be fine for the git program. One of another account
// is not.
bool may_suit_git_program(const std::exception& failure) {
  const auto* error = dynamic_cast<const git::Error*>(&failure);
  return error && !error->is_passing() && error->kind() != WikiError::Kind::git_owner;
}

// Other git clients, and editors that save right now, are in the way for a moment only.
void retry(const std::function<void()>& action) {
  // Four attempts with three pauses of 25 ms between them make about 75 ms of waiting. Errors that
  // do not pass, and those of other types, leave at once.
  constexpr int most_attempts = 4;
  for (int attempt = 1;; ++attempt) {
    try {
      return action();
    } catch (const git::Error& error) {
      if (!error.is_passing() || attempt == most_attempts) throw;
      log_git.debug("a file changed under the commit; retrying", {{"attempt", attempt}});
    }
    std::this_thread::sleep_for(25ms);
  }
}

}  // namespace

// --- Committing ----------------------------------------------------------------------------------

History::History(Files& files) : files_(files) {
  try {
    make_ready(files, is_prepared_);
  } catch (const std::exception& error) {
    health_.failed(error.what());
  }
}
History::~History() {
  show();
}

bool History::keep(const std::set<std::string>& files, const std::string& message) {
  const std::lock_guard lock(commit_lock_);
  try {
    commit_now(message, files, {});
    // A file may have changed again while the commit ran, so it is compared once more. Without a
    // committer the git program has made the commit, which takes in the whole tree, and there is
    // nothing to compare with.
    return !committer_ || committer_->changed(files).empty();
  } catch (const std::exception&) {
    return false;  // `health` tells it
  }
}

std::optional<std::string> History::commit_reported(const std::string& message) {
  const std::lock_guard lock(commit_lock_);
  return commit_now(message, files_.take_reported(), {});
}

std::optional<std::string> History::checkpoint(const std::string& message) {
  // Callers must have reported their changes before they draw a number. Say three draw 5, 6 and 7
  // while a commit runs: whoever gets the lock first takes the reports of all three and sets
  // `taken_along_` to 7, and the other two find their numbers covered and return `latest_`.
  const std::uint64_t number = ++asked_;
  const std::lock_guard lock(commit_lock_);
  if (number <= taken_along_) return latest_;
  // Read before the reports are taken. The other way round, somebody who reports and draws a
  // number in between would count as taken along without being so.
  const std::uint64_t newest = asked_;  // all up to this one have reported their changes
  const Paths reported = files_.take_reported();
  if (reported.empty() && latest_) return latest_;
  try {
    const std::optional<std::string> made = commit_now(message, reported, {});
    taken_along_ = newest;
    return made;
  } catch (const std::exception&) {
    return std::nullopt;  // `health` tells it
  }
}

std::optional<std::string> History::commit_edits(const std::stop_token& stop) {
  constexpr auto longest_between_looks = 10min;  // a change may go unnoticed
  Paths paths = edits_.take();
  if (paths.empty()) return std::nullopt;
  if (Clock::now() - latest_look_.load() >= longest_between_looks) paths.insert("");
  return commit_beside("edits by hand", std::move(paths), stop);
}

std::optional<std::string> History::commit(const std::string& message,
                                           const std::stop_token& stop) {
  Paths paths = edits_.take();
  paths.insert("");
  return commit_beside(message, std::move(paths), stop);
}

std::optional<std::string> History::commit_left_changes(const std::stop_token& stop) {
  edits_.add("");  // should this attempt fail, a later one looks through everything
  // `log` is asked before the commit begins and may throw; the note above then remains for
  // `commit_edits`.
  return commit(log(1).empty() ? "upgrade baseline: existing wiki tree before recovery checkpoints"
                               : "changes from before this start",
                stop);
}

std::optional<std::string> History::commit_beside(const std::string& message, Paths paths,
                                                  const std::stop_token& stop) {
  const bool looks_at_all = paths.contains("");
  StoredFiles stored;
  try {
    {
      // The lock is held for this check alone, so writers do not wait while a large tree is
      // compared and stored.
      const std::lock_guard lock(commit_lock_);
      make_ready(files_, is_prepared_);
      // Under the lock: a commit of our own is no other client.
      retry([&] { git::check_is_free(files_.root()); });
    }
    Committer beside(files_, health_);
    if (looks_at_all) {
      latest_look_ = Clock::now();
      health_.begin_look();
    }
    paths = beside.changed(paths);
    if (paths.size() >= many_files) stored = beside.store(paths, stop);
  } catch (const std::exception& error) {
    // A format that the library cannot read is no reason to stop: `paths` goes on as it is, and
    // `try_commit` turns to the git program. After other failures the paths are noted again before
    // the caller hears of it.
    if (!may_suit_git_program(error)) {
      give_up(paths, error);
      throw;
    }
  }
  // Storing may have been cut short, and the paths were taken out of `edits_`. They go back, so
  // that a later commit finds them.
  if (stop.stop_requested()) {
    edits_.add(paths);
    return std::nullopt;
  }
  std::optional<std::string> made;
  if (!paths.empty()) {
    const std::lock_guard lock(commit_lock_);
    made = commit_now(message, paths, stored);
  }
  // `show` takes the lock itself, which is why the commit above has given it up at the end of its
  // block.
  if (looks_at_all) show();
  health_.succeeded();
  if (looks_at_all) health_.end_look();
  return made;
}

std::optional<std::string> History::commit_now(const std::string& message, const Paths& paths,
                                               const StoredFiles& stored) {
  std::optional<std::string> made;
  try {
    retry([&] { made = try_commit(message, paths, stored); });
  } catch (const std::exception& error) {
    give_up(paths, error);
    throw;
  }
  latest_use_ = Clock::now();
  if (!made) return made;
  repository::remember(files_.root(), *made);
  health_.succeeded();
  has_new_commits_ = true;
  latest_ = made;
  constexpr auto pause = 2s;
  // The commit may not be on the branch yet. The turn asked for here wakes `look_after`, which
  // calls `show`; further commits can join within the two seconds.
  if (committer_ && committer_->has_waiting()) edits_.ask_for_turn(Clock::now() + pause);
  return made;
}

std::optional<std::string> History::try_commit(const std::string& message, const Paths& paths,
                                               const StoredFiles& stored) {
  make_ready(files_, is_prepared_);
  git::check_metadata(files_.root());
  // Only a committer that cannot be made leads to the git program, and that one commits the whole
  // tree instead of `paths`. Failures of the commit itself do not.
  if (!committer_) {
    try {
      committer_ = std::make_unique<Committer>(files_, health_);
    } catch (const git::Error& error) {
      if (!may_suit_git_program(error)) throw;
      log_git.debug("libgit2 commit failed; trying git CLI fallback", {{"error", error.what()}});
      return git_program::commit(files_, message, health_);
    }
  }
  try {
    return committer_->commit(message, paths, stored);
  } catch (...) {
    committer_.reset();  // it may hold half of a commit
    throw;
  }
}

void History::give_up(const Paths& paths, const std::exception& error) {
  edits_.add(paths);
  health_.failed(error.what());
}

void History::show() {
  constexpr auto pause = 10s;
  const std::lock_guard lock(commit_lock_);
  try {
    // The repository is asked, not `committer_`, which `tidy` or a failure may have dropped while
    // commits still wait. With none waiting, no committer is built.
    if (!is_prepared_ || !git::target(git::open(files_.root()).get(), git::waiting)) return;
    if (!committer_) committer_ = std::make_unique<Committer>(files_, health_);
    retry([&] { committer_->show(); });
  } catch (const std::exception& error) {
    committer_.reset();
    log_git.debug("the latest commits wait beside the branch", {{"error", error.what()}});
    edits_.ask_for_turn(Clock::now() + pause);
  }
}

void History::forget(const Paths& paths) {
  // Packing would take the new history for something that nobody needs.
  const std::lock_guard packing(packing_lock_);
  // No index and no commit that waits may have them any more.
  const auto settle = [&] {
    commit_now("tidying up", files_.take_reported(), {});
    if (!committer_) committer_ = std::make_unique<Committer>(files_, health_);
    if (committer_->has_waiting()) retry([&] { committer_->show(); });
  };
  {
    const std::lock_guard lock(commit_lock_);
    settle();
    if (log(1).empty()) return;
  }
  // The long part runs without the commit lock, so writers go on. What they commit meanwhile is
  // settled under the lock below and taken in by `take_place`.
  HistoryForgetting forgetting(files_.root(), paths);
  forgetting.rewrite();
  const std::lock_guard lock(commit_lock_);
  settle();
  // Both point into the old history: the committer to its objects, `latest_` to an id that
  // `checkpoint` would still hand out.
  committer_.reset();
  latest_.reset();
  const repository::CommitMark mark(files_.root());
  forgetting.take_place();
}

void History::tidy(const std::stop_token& stop) {
  constexpr auto pause = 30s;
  bool is_resting = false;
  bool has_new_commits = false;
  {
    const std::lock_guard lock(commit_lock_);
    if (committer_ && Clock::now() - latest_use_ >= pause) {
      committer_.reset();
      is_resting = true;
    }
    has_new_commits = std::exchange(has_new_commits_, false);
  }
  if (is_resting) give_back_free_memory();
  // `forget` may hold this lock for long; then packing is left out instead of waited for.
  const std::unique_lock packing(packing_lock_, std::try_to_lock);
  if (has_new_commits && packing) git_program::pack(files_, stop);
}

// --- Reading -------------------------------------------------------------------------------------

std::vector<History::Entry> History::log(std::size_t limit, const std::string& path) const {
  git::Repository repository;
  try {
    repository = git::open(files_.root());
  } catch (const git::Error& error) {
    if (!may_suit_git_program(error)) throw;
    log_git.debug("libgit2 log failed; trying git CLI fallback", {{"error", error.what()}});
    return git_program::log(files_, limit, path);
  }
  std::vector<Entry> entries;
  int looked_at = 0;
  bool is_long = false;
  const auto visit = [&](git_commit* commit) {
    // With a path, the 501st commit ends the walk if the program is installed. The entries found
    // so far are dropped, and the program answers the whole question. Without it the walk goes on
    // to the end or the limit.
    is_long = !path.empty() && ++looked_at > long_history && git_program::is_installed();
    if (!is_long && (path.empty() || changes(repository.get(), commit, path)))
      entries.push_back(entry_of(commit));
    return entries.size() < limit && !is_long;
  };
  // `visit` adds an entry before it compares with the limit, so a limit of 0 would give one.
  if (limit > 0) walk(repository.get(), visit);
  return is_long ? git_program::log(files_, limit, path) : entries;
}

History::Paths History::deleted_on_purpose(Paths files) const {
  constexpr int most_commits = 2000;  // in a long history they are read within 0.2 s
  Paths found;
  if (files.empty()) return found;
  git::check_is_free(files_.root());  // during a merge, or with an older state, nothing is decided
  const git::Repository repository = git::open(files_.root());
  const git::Tree latest = git::latest_tree(repository.get());
  std::erase_if(files, [&](const std::string& file) { return !is_missing(latest.get(), file); });
  int looked_at = 0;
  walk(repository.get(), [&](git_commit* commit) {
    std::erase_if(files, [&](const std::string& file) {
      // The newest commit that touched the file decides, and older ones are not asked about it. If
      // that is our "memory_delete_page: a.md", the file is found; if it is our "edits by hand",
      // the file is dropped without being found.
      if (!changes(repository.get(), commit, file)) return false;
      if (is_on_purpose(commit)) found.insert(file);
      return true;
    });
    // Files still undecided after 2000 commits do not count as deleted on purpose.
    return !files.empty() && ++looked_at < most_commits;
  });
  return found;
}

std::string History::read(const std::string& revision, const std::string& path) const {
  git::Repository repository;
  try {
    repository = git::open(files_.root());
  } catch (const git::Error& error) {
    if (!may_suit_git_program(error)) throw;
    return git_program::read(files_, revision, path);
  }
  const auto object =
      git::make<git::Object>(git_revparse_single, repository.get(), revision.c_str());
  const auto commit = git::make<git::Object>(git_object_peel, object.get(), GIT_OBJECT_COMMIT);
  git_object* found = nullptr;
  const int result = git_object_lookup_bypath(&found, commit.get(), path.c_str(), GIT_OBJECT_BLOB);
  if (result == GIT_ENOTFOUND) throw WikiError(WikiError::Kind::io, not_in_commit);
  git::check(result);
  const git::Object file(found);
  const auto* blob = reinterpret_cast<const git_blob*>(file.get());
  return {static_cast<const char*>(git_blob_rawcontent(blob)),
          static_cast<std::size_t>(git_blob_rawsize(blob))};
}

}  // namespace orvane::wiki
