/*
 * Finds a running pull, merge or rebase by going through /proc, and compares each candidate's
 * working directory with the wiki's root; where /proc cannot be read, the answer is no.
 */
#include <algorithm>
#include <array>
#include <cctype>

#include "base/files.h"
#include "base/text.h"
#include "wiki/git_clients.h"

namespace orvane::wiki {
namespace {

constexpr std::array<std::string_view, 3> long_commands = {"pull", "merge", "rebase"};

}  // namespace

bool is_git_pulling(const std::filesystem::path& root) {
  std::error_code gone;
  for (std::filesystem::directory_iterator process("/proc", gone), end; !gone && process != end; process.increment(gone)) {
    const std::filesystem::path& directory = process->path();
    // Processes have numbers as names. The cast is needed because isdigit is undefined for
    // negative characters.
    if (!std::isdigit(static_cast<unsigned char>(directory.filename().native()[0]))) continue;
    try {
      if (files::read_trimmed(directory / "comm") != "git") continue;
      const auto words = files::read_if_exists(directory / "cmdline").value_or("");
      // Arguments are separated by zero bytes and compared whole, so a branch named "merge-notes"
      // does not count.
      const bool is_long = std::ranges::any_of(text::split(words, '\0'), [](std::string_view word) {
        return std::ranges::count(long_commands, word) > 0;
      });
      // Wherever it was started, git goes to the top of what it changes.
      std::error_code another;
      if (is_long && std::filesystem::equivalent(directory / "cwd", root, another)) return true;
    } catch (const std::exception&) {  // it has ended, or is somebody else's
    }
  }
  return false;
}

}  // namespace orvane::wiki
