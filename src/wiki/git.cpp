#include "wiki/git.h"

#include "base/files.h"
#include "base/log.h"

namespace orvane::wiki::git {
namespace {

constexpr log::Target log_git{"orvane_wiki::git"};

// Read by our handles only, so that a person's own settings stay what they are.
constexpr std::string_view private_config =
    "# Written by orvane and read only by its libgit2 handles.\n"
    "[core]\n"
    "\tfsyncObjectFiles = true\n";

void start_library() {
  // The repository stays open for the life of the server; by default it could gather 256 MB of
  // objects.
  constexpr ssize_t most_cached_bytes = 8 << 20;
  static const int started = [] {
    const int result = git_libgit2_init();
    return result < 0 ? result : git_libgit2_opts(GIT_OPT_SET_CACHE_MAX_SIZE, most_cached_bytes);
  }();
  check(started);
}

std::string last_message() {
  const git_error* error = git_error_last();
  return error && error->message ? error->message : "unknown git error";
}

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

std::filesystem::path private_config_of(const std::filesystem::path& root) {
  return root / ".git" / "orvane.gitconfig";
}

std::filesystem::path mark_of(const std::filesystem::path& root) {
  return root / ".git" / "orvane.committing";
}

// What newer clients turn on needs format 1. The library knows next to nothing of it, and loses
// memory each time it looks.
void refuse_newer_format(const std::filesystem::path& root) {
  const auto config = make<Config>(git_config_open_ondisk, (root / ".git" / "config").c_str());
  std::int32_t version = 0;
  git_config_get_int32(&version, config.get(), "core.repositoryformatversion");
  if (version == 0) return;
  git_error_set_str(GIT_ERROR_REPOSITORY,
                    "the repository has a format that only the git program reads");
  throw Error(GIT_ERROR);
}

// A crash may cut objects that were never flushed, and the history with them.
void ask_for_durable_objects(git_repository* repository, const std::filesystem::path& root) {
  const auto config = make<Config>(git_repository_config, repository);
  int is_durable = 1;
  if (git_config_get_bool(&is_durable, config.get(), "core.fsyncObjectFiles") == 0 && !is_durable)
    return;
  check(git_config_add_file_ondisk(config.get(), private_config_of(root).c_str(),
                                   GIT_CONFIG_LEVEL_APP, repository, 0));
}

void remove_left_locks(const std::filesystem::path& root) {
  if (!std::filesystem::exists(mark_of(root))) return;
  const std::filesystem::path git_dir = root / ".git";
  std::filesystem::remove(git_dir / "index.lock");
  std::filesystem::remove(git_dir / "HEAD.lock");
  for (const auto& entry : std::filesystem::recursive_directory_iterator(git_dir / "refs"))
    if (entry.path().extension() == ".lock") std::filesystem::remove(entry.path());
  std::filesystem::remove(mark_of(root));
}

// A power cut soon after the repository was made could leave this file empty, and all of the history with it.
void mend_head(const std::filesystem::path& git_dir) {
  if (files::read_if_exists(git_dir / "HEAD") != "") return;
  std::string branch = "master";
  for (const auto& entry : std::filesystem::directory_iterator(git_dir / "refs" / "heads"))
    branch = entry.path().filename();
  files::replace(git_dir / "HEAD", "ref: refs/heads/" + branch + "\n");
}

void warn_about_the_state(git_repository* repository, const std::filesystem::path& root) {
  int is_durable = 0;
  const auto config = make<Config>(git_repository_config, repository);
  if (git_config_get_bool(&is_durable, config.get(), "core.fsyncObjectFiles") != 0 || !is_durable) {
    log_git.warn(
        "core.fsyncObjectFiles is false in the wiki repository's config; a crash can leave "
        "its history with empty objects",
        {{"root", root.string()}});
  }
  try {
    if (const auto id = head(repository)) {
      const auto commit = make<Commit>(git_commit_lookup, repository, &*id);
      make<Tree>(git_commit_tree, commit.get());
    }
  } catch (const Error& error) {
    log_git.error(
        "wiki git history is unreadable: HEAD does not resolve to a readable commit, so "
        "every checkpoint will fail until it is repaired. Pages on disk are not affected. "
        "See \"Wiki git history unreadable after a crash\" in docs/lifecycle-ops.md",
        {{"root", root.string()}, {"error", error.what()}});
  }
}

}  // namespace

Error::Error(int code)
    : WikiError(is_owner_refusal(code) ? Kind::git_owner : Kind::io, last_message()),
      is_passing_(code == GIT_ELOCKED || code == GIT_EMODIFIED || says("changed before")) {}

void check(int result) {
  if (result < 0) throw Error(result);
}

std::string text(const git_oid& id) {
  char digits[GIT_OID_HEXSZ + 1];
  return git_oid_tostr(digits, sizeof digits, &id);
}

std::optional<git_oid> head(git_repository* repository) {
  git_oid id;
  const int result = git_reference_name_to_id(&id, repository, "HEAD");
  if (result == GIT_ENOTFOUND) return std::nullopt;
  check(result);
  return id;
}

Tree subtree(git_repository* repository, const git_tree_entry* entry) {
  if (!entry || git_tree_entry_type(entry) != GIT_OBJECT_TREE) return nullptr;
  return make<Tree>(git_tree_lookup, repository, git_tree_entry_id(entry));
}

void check_metadata(const std::filesystem::path& root) {
  const std::filesystem::path git_dir = root / ".git";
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
  for (const auto& entry : std::filesystem::directory_iterator(git_dir)) {
    if (entry.is_symlink())
      refuse(entry.path(),
             "symbolic links and reparse points are not allowed in the wiki project tree");
  }
}

Repository open(const std::filesystem::path& root) {
  start_library();
  check_metadata(root);
  refuse_newer_format(root);
  auto repository = make<Repository>(git_repository_open, root.c_str());
  if (git_repository_is_bare(repository.get()))
    refuse(root, "wiki repository must have a working tree");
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

void initialize(const std::filesystem::path& root) {
  const std::filesystem::path git_dir = root / ".git";
  start_library();
  if (!exists(std::filesystem::symlink_status(git_dir))) {
    log_git.debug("initialising wiki repo", {{"root", root.string()}});
    // Made beside the wiki and moved into it: a start that is killed leaves no half of a
    // repository.
    const std::filesystem::path beside = root.parent_path() / ".orvane-tmp.git";
    std::filesystem::remove_all(beside);
    make<Repository>(git_repository_init, beside.c_str(), 0u);
    files::flush_tree(beside / ".git");
    std::filesystem::rename(beside / ".git", git_dir);
    files::Directory(root).flush();
    std::filesystem::remove_all(beside);
  }
  check_metadata(root);
  remove_left_locks(root);
  mend_head(git_dir);
  if (files::read_if_exists(private_config_of(root)) != private_config)
    files::replace(private_config_of(root), private_config);
  try {
    warn_about_the_state(open(root).get(), root);
  } catch (const Error& error) {
    // The pages can be used all the same; each commit says what is wrong.
    log_git.debug("wiki repository cannot be opened",
                  {{"root", root.string()}, {"error", error.what()}});
  }
}

CommitMark::CommitMark(const std::filesystem::path& root) : path_(mark_of(root)) {
  files::create_private_file(path_);
}

CommitMark::~CommitMark() {
  std::error_code ignored;
  std::filesystem::remove(path_, ignored);
}

}  // namespace orvane::wiki::git
