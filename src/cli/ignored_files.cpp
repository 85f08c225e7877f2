#include "cli/ignored_files.h"

namespace orvane::cli {

namespace git = wiki::git;

IgnoredFiles::IgnoredFiles(const std::filesystem::path& root) {
  git::start_library();
  // In containers checkouts belong to others. Reading starts nothing that one could have put there.
  git_libgit2_opts(GIT_OPT_SET_OWNER_VALIDATION, 0);
  try {
    repository_ = git::make<git::Repository>(git_repository_open, root.c_str());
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
