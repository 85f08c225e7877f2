/*
 * Wraps libgit2 for the wiki: it opens repositories, looks up the newest commit and its files, and
 * tells whether a commit may be made now. Failed library calls go through check and become an
 * Error, which takes its text from the library's last message on this thread. The wiki's own
 * repository is examined on disk before the library opens it, and compared with its expected place
 * afterwards. A user's checkout is opened with fewer demands.
 */
#include "wiki/git.h"

#include "base/files.h"
#include "wiki/git_clients.h"

namespace orvane::wiki::git {
namespace {

// The message belongs to the library and may be replaced by its next failure, so it is copied at
// once. There may be none at all.
std::string last_message() {
  const git_error* error = git_error_last();
  return error && error->message ? error->message : "unknown git error";
}

// Some failures share a general code and differ only in their words. These searches depend on the
// library's wording, so compare them again when it is updated.
bool says(std::string_view text) {
  return last_message().find(text) != std::string::npos;
}

bool is_owner_refusal(int code) {
  // Without that setting the library reports its absence instead.
  return code == GIT_EOWNER || says("config value 'safe.directory' was not found");
}

[[noreturn]] void refuse(const std::filesystem::path& path, std::string_view reason) {
  throw WikiError(WikiError::Kind::confinement, path.string(), reason);
}

// What newer clients turn on needs format 1. The library knows next to nothing of it, and loses
// memory each time it looks.
void refuse_newer_format(const std::filesystem::path& root) {
  // The file is read by itself, without opening the repository, since opening is what has to be
  // avoided. A missing key leaves the version at 0, which passes.
  const auto config = make<Config>(git_config_open_ondisk, (root / ".git" / "config").c_str());
  std::int32_t version = 0;
  git_config_get_int32(&version, config.get(), "core.repositoryformatversion");
  if (version == 0) return;
  // Error takes its text from the library, so the reason has to be stored there first.
  git_error_set_str(GIT_ERROR_REPOSITORY,
                    "the repository has a format that only the git program reads");
  throw Error(GIT_ERROR);
}

// A crash may cut objects that were never flushed, and the history with them.
void ask_for_durable_objects(git_repository* repository, const std::filesystem::path& root) {
  const auto config = make<Config>(git_repository_config, repository);
  // Only an explicit false ends this early: whoever turned flushing off keeps that. A missing
  // setting makes the call fail, and the private file is added to the repository's configuration.
  int is_durable = 1;
  if (git_config_get_bool(&is_durable, config.get(), "core.fsyncObjectFiles") == 0 && !is_durable)
    return;
  check(git_config_add_file_ondisk(config.get(), (root / private_config).c_str(),
                                   GIT_CONFIG_LEVEL_APP, repository, 0));
}

}  // namespace

// Code and message must belong to the same failure, so no other library call may come between the
// failing one and this constructor.
Error::Error(int code)
    : WikiError(is_owner_refusal(code) ? Kind::git_owner : Kind::io, last_message()),
      is_passing_(code == GIT_ELOCKED || code == GIT_EMODIFIED || says("changed before")),
      is_about_names_(code == GIT_EINVALIDSPEC || says("invalid path")) {}

void start_library() {
  // The repository stays open for the life of the server; by default it could gather 256 MB of
  // objects.
  constexpr ssize_t most_cached_bytes = 8 << 20;
  // The list of a directory with 10,000 pages has half a megabyte, and each commit there needs it.
  constexpr std::size_t largest_cached_tree = 2 << 20;
  // Runs once, even with several threads, and keeps the result: a failed start is thrown again at
  // each call. Trees up to 2 MB may enter the cache, which holds 8 MB in all, so the half megabyte
  // of a large directory fits.
  static const int started = [] {
    const int result = git_libgit2_init();
    if (result < 0) return result;
    git_libgit2_opts(GIT_OPT_SET_CACHE_OBJECT_LIMIT, GIT_OBJECT_TREE, largest_cached_tree);
    return git_libgit2_opts(GIT_OPT_SET_CACHE_MAX_SIZE, most_cached_bytes);
  }();
  check(started);
}

// Only negative results are failures. Positive ones can carry an answer, as git_libgit2_init
// returns how often it was called.
void check(int result) {
  if (result < 0) throw Error(result);
}

std::string text(const git_oid& id) {
  // One place more than the hexadecimal digits, for the closing zero. Without it the last digit
  // would be cut off.
  char digits[GIT_OID_HEXSZ + 1];
  return git_oid_tostr(digits, sizeof digits, &id);
}

std::optional<git_oid> target(git_repository* repository, const char* reference) {
  git_oid id;
  // Follows symbolic references to the end: HEAD leads to the branch, and that to a commit. A new
  // repository has a HEAD whose branch does not exist yet, which also gives "not found" and so no
  // value.
  const int result = git_reference_name_to_id(&id, repository, reference);
  if (result == GIT_ENOTFOUND) return std::nullopt;
  check(result);
  return id;
}

std::optional<git_oid> head(git_repository* repository) {
  return target(repository, "HEAD");
}

std::optional<git_oid> latest(git_repository* repository) {
  // Waiting commits build on the branch, so they come first; HEAD alone would miss them.
  const auto id = target(repository, waiting);
  return id ? id : head(repository);
}

Tree latest_tree(git_repository* repository) {
  const auto id = latest(repository);
  if (!id) return nullptr;
  const auto commit = make<Commit>(git_commit_lookup, repository, &*id);
  return make<Tree>(git_commit_tree, commit.get());
}

Tree subtree(git_repository* repository, const git_tree_entry* entry) {
  // Accepts null, so that the result of a failed search for an entry can be passed on directly.
  // Files and submodules give null as well.
  if (!entry || git_tree_entry_type(entry) != GIT_OBJECT_TREE) return nullptr;
  return make<Tree>(git_tree_lookup, repository, git_tree_entry_id(entry));
}

void check_metadata(const std::filesystem::path& root) {
  const std::filesystem::path git_dir = root / ".git";
  // The status of the name itself, without following a link: a .git that links to a directory is
  // refused, and so is the small file that linked worktrees have there.
  const auto status = std::filesystem::symlink_status(git_dir);
  if (!exists(status)) refuse(git_dir, "wiki repository metadata directory is missing");
  if (!is_directory(status))
    refuse(git_dir, "wiki repository metadata must be an in-root ordinary directory");
  for (const char* redirection :
       {"commondir", "objects/info/alternates", "objects/info/http-alternates"}) {
    if (exists(std::filesystem::symlink_status(git_dir / redirection)))
      refuse(git_dir / redirection,
             "wiki repository metadata must not redirect outside its in-root .git directory");
  }
  // Looks at the direct entries only, not into the objects, which keeps the cost independent of
  // the size of the history.
  for (const auto& entry : std::filesystem::directory_iterator(git_dir)) {
    if (entry.is_symlink())
      refuse(entry.path(),
             "symbolic links and reparse points are not allowed in the wiki project tree");
  }
}

Repository open(const std::filesystem::path& root) {
  start_library();
  // Both checks work on plain files and must come before git_repository_open, which would already
  // follow what they refuse.
  check_metadata(root);
  refuse_newer_format(root);
  auto repository = make<Repository>(git_repository_open, root.c_str());
  // Has to precede the comparison below, because a bare repository has no working directory and
  // the library returns null for it.
  if (git_repository_is_bare(repository.get()))
    refuse(root, "wiki repository must have a working tree");
  // Compares the directories themselves, not their spelling, so a final slash or a link in the
  // path does no harm. An error counts as another place and leads to refusal.
  const auto is_at = [](const char* reported, const std::filesystem::path& place) {
    std::error_code missing;
    return std::filesystem::equivalent(reported, place, missing);
  };
  if (const char* tree = git_repository_workdir(repository.get()); !is_at(tree, root))
    refuse(tree, "wiki repository working directory escapes the wiki root");
  if (const char* metadata = git_repository_path(repository.get()); !is_at(metadata, root / ".git"))
    refuse(metadata, "wiki repository metadata escapes the in-root .git directory");
  ask_for_durable_objects(repository.get(), root);
  return repository;
}

Repository open_checkout(const std::filesystem::path& place, unsigned flags) {
  start_library();
  // Settings of git that change nothing in what is read here. The library would refuse them.
  static const char* harmless[] = {"worktreeconfig", "partialclone", "preciousobjects"};
  check(git_libgit2_opts(GIT_OPT_SET_EXTENSIONS, harmless, std::size(harmless)));
  // This switch holds for the whole process. It is turned back on right after opening and before
  // check, which may throw and would otherwise leave it off for later repositories.
  check(git_libgit2_opts(GIT_OPT_SET_OWNER_VALIDATION, 0));
  git_repository* opened = nullptr;
  const int result = git_repository_open_ext(&opened, place.c_str(), flags, nullptr);
  // Takes ownership before the result is checked; after a failure it holds null and frees nothing.
  Repository repository(opened);
  git_libgit2_opts(GIT_OPT_SET_OWNER_VALIDATION, 1);
  check(result);
  return repository;
}

void check_is_free(const std::filesystem::path& root) {
  const std::filesystem::path git_dir = root / ".git";
  // Asks for the name alone, since some of these marks are files and others, such as rebase-merge,
  // are directories.
  const auto has = [&](const char* name) {
    return exists(std::filesystem::symlink_status(git_dir / name));
  };
  for (const char* unfinished : {"MERGE_HEAD", "rebase-merge", "rebase-apply", "CHERRY_PICK_HEAD",
                                 "REVERT_HEAD", "BISECT_LOG"})
    if (has(unfinished)) refuse_merge();
  // Commits there belong to no branch, and are gone from the files with the next checkout.
  if (!files::read_if_exists(git_dir / "HEAD").value_or("ref:").starts_with("ref:")) {
    throw WikiError(WikiError::Kind::io,
                    "an older state is checked out in the wiki's git repository; commits go on "
                    "after `git switch -`");
  }
  if (has("index.lock")) refuse_busy();
  // Going through all processes is worth it only where something can be pulled: after a fetch, or
  // with a section such as [remote "origin"].
  const std::string config = files::read_if_exists(git_dir / "config").value_or("");
  const bool is_shared = has("FETCH_HEAD") || config.find("[remote") != config.npos;
  if (is_shared && is_git_pulling(root))
    throw WikiError(WikiError::Kind::io, "git is pulling or merging in the wiki; commits go on when it is done");
}

bool is_free(const std::filesystem::path& root) {
  try {
    check_is_free(root);
    return true;
  } catch (const std::exception&) {
    // Whatever goes wrong counts as not free, also a file that cannot be read.
    return false;
  }
}

void refuse_busy() {
  // Stored first, because Error reads it back. The code GIT_ELOCKED makes is_passing() true, so
  // callers can see that trying again may help.
  git_error_set_str(GIT_ERROR_INDEX,
                    "another git client is at work in the wiki; if there is none, remove its "
                    ".git/index.lock");
  throw Error(GIT_ELOCKED);
}

void refuse_merge() {
  throw WikiError(
      WikiError::Kind::io,
      "a merge or rebase is under way in the wiki's git repository; finish or abort it");
}

}  // namespace orvane::wiki::git
