// Repositories that anybody may have made, and that an agent in a sandbox may have changed: what their settings and
// links lead to is not always the user's wish.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "base/child_process.h"
#include "base/temporary_directory.h"
#include "cli/checkout/checkout.h"

namespace orvane::cli {

// The user's own git, which sees no setting of the repository. There are too many of them that start a program (filters,
// hooks, aliases, helpers for addresses from which it fetches what is missing) to forbid each. So its metadata is a
// folder of ours that says which commit is checked out and what is ignored; of the checkout's own it reads the objects and
// the index.
class StrangersGit {
 public:
  // Throws where the repository can't be asked. Of another working tree's it sees nothing: neither commits nor an index.
  explicit StrangersGit(const Repository& repository);

  // Takes 3 seconds at most, unless the options allow more.
  Finished ask(const std::vector<std::string>& words, ProgramOptions options = {}) const;
  // For answers that are read as they come, while this is there.
  Dialogue begin(const std::vector<std::string>& words, ProgramOptions options = {}) const&;
  Dialogue begin(const std::vector<std::string>& words, ProgramOptions options = {}) && = delete;

 private:
  std::vector<std::string> command(const std::vector<std::string>& words) const;
  ProgramOptions complete(ProgramOptions options) const;
  void copy_head() const;
  void copy_format() const;
  void link_shared_index() const;

  Repository repository_;
  const TemporaryDirectory metadata_;
};

// The address of the remote "origin", as its user's own settings have it; empty where there is none.
std::string origin_of(const Repository& repository);

}  // namespace orvane::cli
