#include "cli/checkout/strangers_repository.h"

#include <cstdlib>
#include <fmt/format.h>
#include <string_view>

#include "base/files.h"
#include "base/text.h"
#include "cli/checkout/checkout.h"
#include "wiki/git.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
namespace git = wiki::git;

// What `name` stands for in the repository, followed to the commit.
bool leads_out(const fs::path& metadata, std::string name) {
  constexpr int most_steps = 5;
  const fs::path inside = files::absolutize(metadata);
  for (int step = 0; step < most_steps; ++step) {
    const fs::path file = metadata / name;
    if (!files::is_within(files::absolutize(file), inside)) return true;
    const std::string text = read_metadata(file);
    if (!text.starts_with("ref:")) return false;
    name = text::trim(std::string_view(text).substr(4));
  }
  return true;
}

// Further working trees and submodules have a file that leads to their metadata. Then these have to
// know of the checkout too.
bool is_known_there(const fs::path& root, std::string_view link) {
  if (!link.starts_with("gitdir:")) return false;
  const fs::path metadata = files::normalize(root / text::trim(link.substr(7)));
  if (const std::string known = read_metadata(metadata / "gitdir"); !known.empty())
    return files::is_same_file(known, root / ".git");
  git::start_library();
  const auto config = git::make<git::Config>(git_config_open_ondisk, (metadata / "config").c_str());
  git_buf tree{};
  if (git_config_get_path(&tree, config.get(), "core.worktree") != 0) return false;
  const fs::path known = metadata / tree.ptr;
  git_buf_dispose(&tree);
  return files::is_same_file(known, root);
}

// Programs through which the repository wants its files to go. On the command line a name with "=" in it would be another.
std::vector<std::string> without_filters(const std::vector<std::string>& git, const ProgramOptions& options) {
  std::vector<std::string> words = git;
  words.insert(words.end(), {"config", "-z", "--name-only", "--get-regexp", R"(^filter\.)"});
  const Finished found = run_program(words, options);
  std::vector<std::string> changes;
  const char* const own = std::getenv("GIT_CONFIG_COUNT");  // its user may have settings there, too
  int count = own ? std::atoi(own) : 0;
  for (const std::string_view name : text::split(found.output, '\0')) {
    if (name.empty()) continue;
    changes.push_back(fmt::format("GIT_CONFIG_KEY_{}={}", count, name));
    changes.push_back(fmt::format("GIT_CONFIG_VALUE_{}={}", count++, name.ends_with(".required") ? "false" : ""));
  }
  changes.push_back(fmt::format("GIT_CONFIG_COUNT={}", count));
  return changes;
}

}  // namespace

bool is_of_another_repository(const fs::path& root) {
  const fs::path metadata = root / ".git";
  const fs::file_status status = fs::symlink_status(metadata);
  if (fs::is_regular_file(status))
    return !is_known_there(root, read_metadata(metadata));
  return !fs::is_directory(status) || fs::exists(fs::symlink_status(metadata / "commondir")) ||
         leads_out(metadata, "HEAD") || leads_out(metadata, "packed-refs");
}

Finished ask_git(const fs::path& directory, const std::vector<std::string>& words, ProgramOptions options) {
  std::vector<std::string> command = {"git", "--no-pager", "-c", "core.fsmonitor=false", "-c", "core.hooksPath=/dev/null",
                                      "-c", "log.showSignature=false"};
  if (const auto repository = find_repository(directory)) command.push_back("--work-tree=" + repository->root.string());
  options.directory = directory;
  options.changes.insert(options.changes.end(), {"GIT_ALLOW_PROTOCOL=none", "GIT_OPTIONAL_LOCKS=0", "GIT_DIR", "GIT_WORK_TREE",
                                                 "GIT_COMMON_DIR", "GIT_INDEX_FILE", "GIT_OBJECT_DIRECTORY",
                                                 "GIT_ALTERNATE_OBJECT_DIRECTORIES"});
  const auto filters = without_filters(command, options);
  options.changes.insert(options.changes.end(), filters.begin(), filters.end());
  command.insert(command.end(), words.begin(), words.end());
  return run_program(command, options);
}

}  // namespace orvane::cli
