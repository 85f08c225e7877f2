// What a checkout's git leaves out: packages that were installed there, what programs generate, and
// notes that people keep to themselves.
#pragma once

#include <filesystem>
#include <string>

#include "wiki/git.h"

namespace orvane::cli {

class IgnoredFiles {
 public:
  // `root` holds the .git. Without one, or with one that the library does not know, nothing counts
  // as ignored.
  explicit IgnoredFiles(const std::filesystem::path& root);

  // `path` begins below the root; that of a folder ends with a slash. What was committed all the
  // same is not ignored, nor is what a committed link leads to.
  bool cover(const std::string& path) const;

 private:
  bool is_committed(const std::string& path) const;

  wiki::git::Repository repository_;
  wiki::git::Index index_;
};

}  // namespace orvane::cli
