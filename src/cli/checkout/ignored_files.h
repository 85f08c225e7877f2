// What a checkout's git leaves out: packages that were installed there, what programs generate, and
// notes that people keep to themselves.
#pragma once

#include <filesystem>
#include <set>
#include <string>

namespace orvane::cli {

class IgnoredFiles {
 public:
  // `root` holds the .git; without one nothing is ignored. Throws where git can't tell. `only`: a path below the root, when
  // no other will be asked for.
  explicit IgnoredFiles(const std::filesystem::path& root, const std::string& only = {});

  // `path` begins below the root; that of a folder ends with a slash. What was committed all the
  // same is not ignored, nor is what a committed link leads to.
  bool cover(const std::string& path) const;

 private:
  std::set<std::string> paths_;  // of a folder that is ignored with all that it holds, with a slash
};

}  // namespace orvane::cli
