/*
 * Runs `git log` in a checkout and hands its commits to a callback as they arrive. read_commits
 * first makes sure that the .git is the root's own, then next_commit cuts one commit at a time out
 * of the output, until that ends or `take` returns false. Exceptions on the way end in `refuse`,
 * as one message that names the folder.
 */
#include "cli/checkout/commit_history.h"

#include <charconv>
#include <chrono>
#include <fmt/format.h>
#include <optional>
#include <stdexcept>

#include "base/terminal.h"
#include "base/text.h"
#include "cli/checkout/strangers_repository.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

[[noreturn]] void refuse(const fs::path& root, std::string_view why) {
  throw std::runtime_error(
      fmt::format("the git history of {} can't be read: {}. With --exclude-git it is left out",
                  display_path(root), why));
}

// The line that ends a commit has a zero at its end.
std::optional<Commit> next_commit(Dialogue& log) {
  // The lines come in the order of the format in read_commits: id, author, time, then the message
  // up to the zero. Both must change together.
  const auto id = log.read_line();
  if (!id) return std::nullopt;
  Commit commit{.id = *id, .author = text::to_valid_utf8(log.read_line().value_or("")), .time = 0, .message = {}};
  const std::string time = log.read_line().value_or("");
  // Text that is no number, or one too large, leaves the time at 0.
  std::from_chars(time.data(), time.data() + time.size(), commit.time);
  for (auto line = log.read_line(); line; line = log.read_line()) {
    const bool is_last = line->ends_with('\0');
    if (is_last) line->pop_back();
    commit.message += text::to_valid_utf8(*line) + (is_last ? "" : "\n");
    if (is_last) break;
  }
  return commit;
}

}  // namespace

void read_commits(const fs::path& root, const std::function<bool(const Commit&)>& take) {
  try {
    const auto repository = find_repository(root);
    if (!repository || repository->is_anothers) throw std::runtime_error("its .git leads to another repository");
    const StrangersGit git(*repository);
    Dialogue log = git.begin({"log", "--no-color", "--format=%H%n%an%n%ct%n%B%x00"}, {.time = 2min});
    while (const auto commit = next_commit(log))
      if (!take(*commit)) return;
    // The status is known once the output has ended, so `take` may have seen commits before this
    // throws. After an early stop it is not asked for.
    const Finished finished = log.finish();
    if (finished.status != 0) throw std::runtime_error(text::to_valid_utf8(text::trim(finished.errors)));
  } catch (const std::exception& error) {
    refuse(root, error.what());
  }
}

}  // namespace orvane::cli
