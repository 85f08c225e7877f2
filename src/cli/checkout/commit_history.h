// What was done in a checkout, and why, by its own account.
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <string>

namespace orvane::cli {

struct Commit {
  std::string id;
  std::string author;
  std::int64_t time;    // seconds since the Unix epoch
  std::string message;  // whole; all texts are valid UTF-8
};

// From the newest on, until `take` returns false. `root` holds the .git. Throws an error for people
// where there is no history, and where it is that of another repository: a checkout may come from a
// stranger.
void read_commits(const std::filesystem::path& root,
                  const std::function<bool(const Commit&)>& take);

}  // namespace orvane::cli
