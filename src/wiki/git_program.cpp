#include "wiki/git_program.h"

#include <algorithm>
#include <charconv>

#include "base/child_process.h"
#include "base/text.h"
#include "wiki/errors.h"
#include "wiki/git.h"

namespace orvane::wiki::git_program {
namespace {

Finished run(const Files& files, std::vector<std::string> arguments) {
  std::vector<std::string> command = {"git", "-C", files.root(), "--work-tree=.",
                                      "--literal-pathspecs"};
  std::ranges::move(arguments, std::back_inserter(command));
  // git looks for the repository itself: only then does it refuse one of another account. It must
  // not look above the wiki.
  return run_program(
      command, {.changes = {"GIT_CEILING_DIRECTORIES=" + files.root().parent_path().string(),
                            "GIT_DIR", "GIT_WORK_TREE", "GIT_COMMON_DIR", "GIT_INDEX_FILE",
                            "GIT_OBJECT_DIRECTORY", "GIT_ALTERNATE_OBJECT_DIRECTORIES"}});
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

}  // namespace

std::optional<std::string> commit(const Files& files, const std::string& message) {
  std::string outsiders;
  files.for_each("", [&](const std::string& path) {
    if (!files.has_history(path)) outsiders += path + '\0';
  });
  output_of(files, {"add", "--all"});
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

void pack(const Files& files) {
  try {
    run(files, {"gc", "--auto", "--quiet"});
  } catch (const std::system_error&) {
  }
}

std::vector<History::Entry> log(const Files& files, std::size_t limit, const std::string& path) {
  std::vector<History::Entry> entries;
  if (run(files, {"rev-parse", "--verify", "--quiet", "HEAD"}).status != 0) return entries;
  std::vector<std::string> arguments = {"log", fmt::format("--max-count={}", limit),
                                        "--format=%H%x1f%s%x1f%ct", "--"};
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
