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
         is_ignored && !is_committed(path);
}

bool IgnoredFiles::is_committed(const std::string& path) const {
  if (git_index_find_prefix(nullptr, index_.get(), path.c_str()) == 0) return true;
  // A folder on the way that stands in the index itself is a link or another repository.
  for (std::size_t end = path.find('/'); end != path.npos; end = path.find('/', end + 1))
    if (git_index_find(nullptr, index_.get(), path.substr(0, end).c_str()) == 0) return true;
  return false;
}

}  // namespace orvane::cli
