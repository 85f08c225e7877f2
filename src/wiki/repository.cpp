#include "wiki/repository.h"

#include "base/embedded.h"
#include "base/files.h"
#include "base/log.h"
#include "base/text.h"
#include "wiki/git.h"

namespace orvane::wiki::repository {
namespace {

constexpr log::Target log_git{"orvane_wiki::git"};

// Read by our handles only, so that a person's own settings stay what they are. A name that only
// some systems take for ".git" would make the history impossible to push or to check out.
constexpr std::string_view private_settings =
    "# Written by orvane and read only by its libgit2 handles.\n"
    "[core]\n"
    "\tfsyncObjectFiles = true\n"
    "\tprotectHFS = true\n"
    "\tprotectNTFS = true\n";

constexpr const char* merge_script = ".git/orvane-merge-page.sh";

std::filesystem::path known_commit_file(const std::filesystem::path& root) {
  return root.parent_path() / "wiki.history";
}

// The same in the repository itself, which so stays known when people write its history anew to get
// a secret out of it.
std::filesystem::path known_commit_copy(const std::filesystem::path& root) {
  return root / ".git" / "orvane.history";
}

std::filesystem::path mark_of(const std::filesystem::path& root) {
  return root / ".git" / "orvane.committing";
}

bool has_commit(const std::filesystem::path& root, const std::string& commit) {
  if (!exists(std::filesystem::symlink_status(root / ".git"))) return false;
  try {
    const git::Repository repository = git::open(root);
    git_oid id;
    if (git_oid_fromstr(&id, commit.c_str()) != 0) return true;  // not ours to judge by
    git_commit* found = nullptr;
    const int result = git_commit_lookup(&found, repository.get(), &id);
    const git::Commit owner(found);
    return result != GIT_ENOTFOUND;
  } catch (const std::exception&) {
    return true;  // each commit says what is wrong
  }
}

void check_is_known(const std::filesystem::path& root) {
  const auto known = files::read_trimmed(known_commit_file(root));
  if (!known || files::read_trimmed(known_commit_copy(root)) == known || has_commit(root, *known))
    return;
  throw WikiError(
      WikiError::Kind::io,
      fmt::format("{} does not hold the history that it had. If its disk is not mounted, or the "
                  "folder lies elsewhere now, stop orvane, bring it back and start again. To go on "
                  "with what is there, remove {}",
                  root.string(), known_commit_file(root).string()));
}

void create(const std::filesystem::path& root) {
  log_git.debug("initialising wiki repo", {{"root", root.string()}});
  // Moved to its place when it is whole: a start that is killed leaves no half of a repository. The
  // wiki may have a disk of its own, so that place and this one have to be in it.
  const std::filesystem::path beside = root / ".orvane-tmp.git";
  std::filesystem::remove_all(beside);
  git::make<git::Repository>(git_repository_init, beside.c_str(), 0u);
  files::flush_tree(beside / ".git");
  std::filesystem::rename(beside / ".git", root / ".git");
  files::Directory(root).flush();
  std::filesystem::remove_all(beside);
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

// A power cut soon after the repository was made could leave this file empty, and all of the
// history with it.
void mend_head(const std::filesystem::path& git_dir) {
  if (files::read_if_exists(git_dir / "HEAD") != "") return;
  std::string branch = "master";
  for (const auto& entry : std::filesystem::directory_iterator(git_dir / "refs" / "heads"))
    branch = entry.path().filename();
  files::replace(git_dir / "HEAD", "ref: refs/heads/" + branch + "\n");
}

void write(const std::filesystem::path& file, std::string_view content) {
  if (files::read_if_exists(file) != content) files::replace(file, content);
}

// A person's own rules stay, and count more.
void put_in_front(const std::filesystem::path& file, std::string_view rules) {
  const std::string present = files::read_if_exists(file).value_or("");
  if (present.find(rules) == present.npos) files::replace(file, std::string(rules) + present);
}

// For people who add all there is. The ledgers hold what others have asked their agents.
void teach_ignoring(const std::filesystem::path& root) {
  put_in_front(root / ".git" / "info" / "exclude",
               "/*/*/log-[0-9][0-9][0-9][0-9]-[0-9][0-9].md\n"
               ".orvane-tmp.*\n"
               ".orvane-delete.*\n");
}

// For people who merge with their own client.
void teach_merging(const std::filesystem::path& root) {
  write(root / merge_script, embedded::text("wiki/merge_page.sh"));
  const auto config =
      git::make<git::Config>(git_config_open_ondisk, (root / ".git" / "config").c_str());
  const std::pair<const char*, std::string> settings[] = {
      {"merge.orvane.name", "pages of orvane"},
      {"merge.orvane.driver", fmt::format("sh {} %O %A %B %L %P", merge_script)},
      // Else a merge waits for a person where a project has moved on one machine and got a page on another. That page
      // follows its project by itself (see moved_folders.h).
      {"merge.directoryRenames", "false"},
      // The branch may be called otherwise than the one that the machines share.
      {"push.default", "upstream"},
  };
  for (const auto& [name, value] : settings) {
    git_buf present = {};
    const bool is_known = git_config_get_string_buf(&present, config.get(), name) == 0 && value == present.ptr;
    git_buf_dispose(&present);
    if (is_known) continue;
    git::check(git_config_set_string(config.get(), name, value.c_str()));
    files::flush(root / ".git" / "config");
  }
  put_in_front(root / ".git" / "info" / "attributes", "*.md merge=orvane\n");
}

// Tells what is wrong, and knows the history again the next time.
void look_at(const std::filesystem::path& root) {
  const git::Repository repository = git::open(root);
  int is_durable = 0;
  const auto config = git::make<git::Config>(git_repository_config, repository.get());
  if (git_config_get_bool(&is_durable, config.get(), "core.fsyncObjectFiles") != 0 || !is_durable) {
    log_git.warn(
        "core.fsyncObjectFiles is false in the wiki repository's config; a crash can leave "
        "its history with empty objects",
        {{"root", root.string()}});
  }
  try {
    git::latest_tree(repository.get());
    if (const auto head = git::head(repository.get())) remember(root, git::text(*head));
  } catch (const git::Error& error) {
    log_git.error(
        "wiki git history is unreadable: HEAD does not resolve to a readable commit, so "
        "every checkpoint will fail until it is repaired. Pages on disk are not affected. "
        "See \"Wiki git history unreadable after a crash\" in docs/lifecycle-ops.md",
        {{"root", root.string()}, {"error", error.what()}});
  }
}

}  // namespace

void prepare(const std::filesystem::path& root) {
  git::start_library();
  check_is_known(root);
  if (!exists(std::filesystem::symlink_status(root / ".git"))) create(root);
  git::check_metadata(root);
  remove_left_locks(root);
  mend_head(root / ".git");
  write(root / git::private_config, private_settings);
  teach_ignoring(root);
  try {
    teach_merging(root);
    look_at(root);
  } catch (const git::Error& error) {
    // The pages can be used all the same; each commit says what is wrong.
    log_git.debug("wiki repository cannot be opened",
                  {{"root", root.string()}, {"error", error.what()}});
  }
}

void remember(const std::filesystem::path& root, const std::string& commit) {
  const std::filesystem::path file = known_commit_file(root);
  const std::filesystem::path copy = known_commit_copy(root);
  const bool is_new = !std::filesystem::exists(file);
  if (is_new) files::replace(file, commit + "\n");
  if (is_new || !std::filesystem::exists(copy)) files::replace(copy, files::read(file));
}

CommitMark::CommitMark(const std::filesystem::path& root) : path_(mark_of(root)) {
  files::create_private_file(path_);
}

CommitMark::~CommitMark() {
  std::error_code ignored;
  std::filesystem::remove(path_, ignored);
}

}  // namespace orvane::wiki::repository
