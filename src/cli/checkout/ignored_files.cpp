#include "cli/checkout/ignored_files.h"

namespace orvane::cli {

namespace git = wiki::git;

IgnoredFiles::IgnoredFiles(const std::filesystem::path& root) {
  try {
    repository_ = git::open_checkout(root, GIT_REPOSITORY_OPEN_NO_SEARCH);
    index_ = git::make<git::Index>(git_repository_index, repository_.get());
  } catch (const WikiError&) {
    repository_.reset();
  }
}

bool IgnoredFiles::cover(const std::string& path) const {
  int is_ignored = 0;
  return repository_ &&
         git_ignore_path_is_ignored(&is_ignored, repository_.get(), path.c_str()) == 0 &&
         is_ignored && git_index_find_prefix(nullptr, index_.get(), path.c_str()) != 0;
}

}  // namespace orvane::cli
