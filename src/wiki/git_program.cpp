#include "wiki/git_program.h"

#include <algorithm>
#include <charconv>

#include "base/child_process.h"
#include "base/log.h"
#include "base/text.h"
#include "wiki/errors.h"
#include "wiki/git.h"
#include "wiki/tree_walk.h"

namespace orvane::wiki::git_program {
namespace {

using namespace std::chrono_literals;

constexpr log::Target log_git{"orvane_wiki::git"};

Finished run(const Files& files, std::vector<std::string> arguments, ProgramOptions options = {}) {
  std::vector<std::string> command = {"git", "-C", files.root(), "--work-tree=.",
                                      "--literal-pathspecs"};
  std::ranges::move(arguments, std::back_inserter(command));
  // git looks for the repository itself: only then does it refuse one of another account. It must
  // not look above the wiki.
  options.changes = {"GIT_CEILING_DIRECTORIES=" + files.root().parent_path().string(),
                     "GIT_DIR",
                     "GIT_WORK_TREE",
                     "GIT_COMMON_DIR",
                     "GIT_INDEX_FILE",
                     "GIT_OBJECT_DIRECTORY",
                     "GIT_ALTERNATE_OBJECT_DIRECTORIES"};
  return run_program(command, options);
}

std::string output_of(const Files& files, std::vector<std::string> arguments) {
  Finished git = run(files, std::move(arguments));
  if (git.status != 0) {
    throw WikiError(WikiError::Kind::io,
                    fmt::format("git fallback exited with status exit code: {}: {}", git.status,
                                text::to_valid_utf8(git.errors)));
  }
  return std::move(git.output);
}

// What no pack holds yet.
bool is_worth_packing(const std::filesystem::path& objects) {
  constexpr std::uintmax_t most_bytes = 32 << 20;
  constexpr int most_files = 5000;
  std::uintmax_t bytes = 0;
  int files = 0;
  std::error_code error;
  for (const auto& directory : std::filesystem::directory_iterator(objects, error)) {
    if (directory.path().filename().native().size() != 2) continue;
    for (const auto& object : std::filesystem::directory_iterator(directory, error)) {
      std::error_code gone;
      const std::uintmax_t size = object.file_size(gone);
      if (!gone) bytes += size;
      if (++files > most_files || bytes > most_bytes) return true;
    }
  }
  return false;
}

// A long history that was brought from elsewhere, or is older than this care.
bool lacks_graph(const std::filesystem::path& objects) {
  constexpr std::uintmax_t long_history = 8 << 20;  // in bytes
  const std::filesystem::path info = objects / "info";
  if (exists(info / "commit-graph") || exists(info / "commit-graphs")) return false;
  std::uintmax_t bytes = 0;
  std::error_code error;
  for (const auto& pack : std::filesystem::directory_iterator(objects / "pack", error)) {
    std::error_code gone;
    const std::uintmax_t size = pack.file_size(gone);
    if (!gone) bytes += size;
  }
  return bytes >= long_history;
}

}  // namespace

bool is_installed() {
  static const bool answer = [] {
    try {
      return run_program({"git", "--version"}).status == 0;
    } catch (const std::system_error&) {
      return false;
    }
  }();
  return answer;
}

std::optional<std::string> commit(const Files& files, const std::string& message,
                                  HistoryHealth& health) {
  git::check_is_free(files.root());
  // Files without a history, and what git would stumble over.
  std::string outsiders;
  walk(files.root(), "", health, [&](const std::string& path, const FileState& state) {
    if (state.kind != files::Kind::file || !files.has_history(path)) outsiders += path + '\0';
  });
  // Fails when it had to pass over a file, and has added the others.
  run(files, {"add", "--all", "--ignore-errors"});
  if (!outsiders.empty()) {
    const std::filesystem::path list = files.root() / ".git" / "orvane.outsiders";
    files::replace(list, outsiders);
    output_of(files, {"rm", "--cached", "--force", "--quiet", "--ignore-unmatch",
                      "--pathspec-file-nul", "--pathspec-from-file=" + list.string()});
    std::filesystem::remove(list);
  }
  if (run(files, {"diff", "--cached", "--quiet"}).status == 0) return std::nullopt;
  // No hooks, and no signing that asks for a password.
  output_of(files, {"-c", std::string("user.name=") + git::author, "-c",
                    std::string("user.email=") + git::email, "-c", "core.hooksPath=/dev/null",
                    "commit", "--quiet", "--no-gpg-sign", "--cleanup=verbatim",
                    "--allow-empty-message", "--message=" + message});
  return std::string(text::trim(output_of(files, {"rev-parse", "HEAD"})));
}

void pack(const Files& files, const std::stop_token& stop) {
  const bool is_packing = is_worth_packing(files.root() / ".git" / "objects");
  if (!is_packing && !lacks_graph(files.root() / ".git" / "objects")) return;
  const auto care_for = [&](std::vector<std::string> arguments) {
    const Finished git = run(files, std::move(arguments), {.time = 30min, .stop = stop});
    if (git.status != 0)
      log_git.warn("packing the wiki's history failed",
                   {{"error", text::to_valid_utf8(git.errors)}});
  };
  try {
    // Packs that are much larger than the rest stay as they are, so that a large history is not
    // written anew each time. One thread: somebody works on this machine.
    if (is_packing) care_for({"-c", "pack.threads=1", "repack", "-d", "--quiet", "--geometric=2"});
    // Which files each commit changed: else to find the versions of a page takes ten seconds after
    // 100,000 commits.
    care_for(
        {"commit-graph", "write", "--reachable", "--changed-paths", "--split", "--no-progress"});
  } catch (const ProgramEnded&) {
    // The next time will do.
  } catch (const std::system_error&) {
    // There is no git program.
  }
}

std::string read(const Files& files, const std::string& revision, const std::string& path) {
  const std::string commit(text::trim(output_of(
      files, {"rev-parse", "--verify", "--quiet", "--end-of-options", revision + "^{commit}"})));
  Finished git = run(files, {"cat-file", "blob", commit + ":" + path});
  if (git.status != 0) throw WikiError(WikiError::Kind::io, History::not_in_commit);
  return std::move(git.output);
}

std::vector<History::Entry> log(const Files& files, std::size_t limit, const std::string& path) {
  std::vector<History::Entry> entries;
  if (run(files, {"rev-parse", "--verify", "--quiet", "HEAD"}).status != 0) return entries;
  std::vector<std::string> arguments = {"log",
                                        fmt::format("--max-count={}", limit),
                                        "--format=%H%x1f%s%x1f%ct",
                                        "HEAD",
                                        "--glob=refs/orvane",
                                        "--"};
  if (!path.empty()) arguments.push_back(path);
  const std::string lines = output_of(files, std::move(arguments));
  for (const std::string_view line : text::split(lines, '\n')) {
    const auto fields = text::split(line, '\x1f');
    if (fields.size() != 3) continue;
    History::Entry entry{std::string(fields[0]), std::string(fields[1]), 0};
    if (entry.summary.empty()) entry.summary = History::no_summary;
    std::from_chars(fields[2].begin(), fields[2].end(), entry.time);
    entries.push_back(std::move(entry));
  }
  return entries;
}

}  // namespace orvane::wiki::git_program
