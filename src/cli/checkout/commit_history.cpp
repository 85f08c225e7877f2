#include "cli/checkout/commit_history.h"

#include <charconv>
#include <fmt/format.h>
#include <optional>
#include <stdexcept>
#include <system_error>

#include "base/files.h"
#include "base/log.h"
#include "base/terminal.h"
#include "base/text.h"
#include "cli/checkout/strangers_repository.h"
#include "wiki/git.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
namespace git = wiki::git;
using Take = std::function<bool(const Commit&)>;

constexpr log::Target log_bootstrap{"orvane_consolidate::bootstrap"};

[[noreturn]] void refuse(const fs::path& root, std::string_view why) {
  throw std::runtime_error(
      fmt::format("the git history of {} can't be read: {}. With --exclude-git it is left out",
                  display_path(root), why));
}

// --- Reading -------------------------------------------------------------------------------------

void read_with_library(git_repository* repository, const Take& take) {
  const auto head = git::head(repository);
  if (!head) throw std::runtime_error("nothing is committed yet");
  const auto walk = git::make<git::Revwalk>(git_revwalk_new, repository);
  git::check(git_revwalk_sorting(walk.get(), GIT_SORT_TIME));
  git::check(git_revwalk_push(walk.get(), &*head));
  git_oid id;
  for (int result; (result = git_revwalk_next(&id, walk.get())) != GIT_ITEROVER;) {
    git::check(result);
    const auto commit = git::make<git::Commit>(git_commit_lookup, repository, &id);
    const git_signature* author = git_commit_author(commit.get());
    if (!take({git::text(id), text::to_valid_utf8(author ? author->name : ""),
               git_commit_time(commit.get()),
               text::to_valid_utf8(git_commit_message(commit.get()))}))
      return;
  }
}

// For formats that the library does not know, and for clones without all of their history.
void read_with_program(const fs::path& root, const Take& take) {
  const Finished log =
      ask_git(root, {"log", "-z", "--no-color", "--format=%H%n%an%n%ct%n%B"},
              {.changes = {"GIT_CEILING_DIRECTORIES=" + files::absolutize(root).parent_path().string()}});
  if (log.status != 0) throw std::runtime_error(text::to_valid_utf8(text::trim(log.errors)));
  for (std::string_view rest = log.output; !rest.empty();) {
    std::string_view entry = rest.substr(0, rest.find('\0'));
    rest.remove_prefix(std::min(rest.size(), entry.size() + 1));
    const auto next_line = [&] {
      const std::string_view line = entry.substr(0, entry.find('\n'));
      entry.remove_prefix(std::min(entry.size(), line.size() + 1));
      return line;
    };
    Commit commit{
        .id = std::string(next_line()), .author = text::to_valid_utf8(next_line()), .time = 0};
    const std::string_view time = next_line();
    std::from_chars(time.begin(), time.end(), commit.time);
    commit.message = text::to_valid_utf8(entry);
    if (!take(commit)) return;
  }
}

}  // namespace

void read_commits(const fs::path& root, const Take& take) {
  git::start_library();
  try {
    if (is_of_another_repository(root))
      throw std::runtime_error("its .git leads to another repository");
    git::Repository repository;
    try {
      repository = git::open_checkout(root, GIT_REPOSITORY_OPEN_NO_SEARCH);
    } catch (const WikiError& error) {
      log_bootstrap.info("git2 failed to open repository; falling back to git CLI",
                         {{"error", error.what()}, {"path", root.string()}});
    }
    if (repository && !git_repository_is_shallow(repository.get()))
      read_with_library(repository.get(), take);
    else
      read_with_program(root, take);
  } catch (const std::exception& error) {
    refuse(root, error.what());
  }
}

}  // namespace orvane::cli
